import * as z from 'zod'

import { IdSchema } from '../common/id.ts'

const targets = z.array(IdSchema).max(500)

/** Who may use the connections of one installation. Only "selected" reads the lists. */
export const ConnectorAccessSchema = z.strictObject({
  /** "ask_first" is open to every Bot, but its first use asks the person. */
  mode: z.enum(['all', 'ask_first', 'selected']),
  bots: targets,
  groups: targets,
})
export type ConnectorAccess = z.infer<typeof ConnectorAccessSchema>

/** How connections begin that the person adds. */
export const newConnectionDefaults = { accessMode: 'ask_first', confirmationMode: 'read_write' } as const

export const accessAllows = ({ mode, bots }: ConnectorAccess, botId: string): boolean => mode !== 'selected' || bots.includes(botId)

export const accessAllowsGroup = ({ mode, groups }: ConnectorAccess, groupId: string): boolean => mode !== 'selected' || groups.includes(groupId)
