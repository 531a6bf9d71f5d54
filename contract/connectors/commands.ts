import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'

/** A connection as it is named after a slash. */
export const ConnectorCommandSchema = z.strictObject({
  id: IdSchema,
  kind: z.enum(['app', 'mcp']),
  name: z.string().min(1).check(maxLength(512)),
  token: z.string().min(1).check(maxLength(512)),
})
export type ConnectorCommand = z.infer<typeof ConnectorCommandSchema>

export const ConnectionMethods = {
  /** The connections that a Bot can use, in a group if one is given. */
  'connections.commands': {
    params: z.strictObject({
      cursor: IdSchema.optional(),
      limit: z.int().min(1).max(100).optional(),
      botId: IdSchema,
      groupId: IdSchema.optional(),
      /** The Bot only plans. */
      readOnly: z.boolean().optional(),
    }),
    result: z.strictObject({ items: z.array(ConnectorCommandSchema).max(100), nextCursor: IdSchema.nullable() }),
  },
} as const satisfies MethodTable
