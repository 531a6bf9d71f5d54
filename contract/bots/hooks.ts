/*
 * Describes a Bot's automatic actions and the calls that read and replace them. Formatting can't
 * be switched on with a blank command: '   ' is trimmed to '' before the final check, which
 * accepts '' only while formatOnWrite is false.
 */
import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'

/** What happens by itself when a Bot works. */
export const BotHooksConfigSchema = z
  .strictObject({
    /** Runs `formatCommand` with each file that the Bot writes. */
    formatOnWrite: z.boolean(),
    formatCommand: z
      .string()
      .trim()
      .check(maxLength(1000))
      .regex(/^[^\p{Cc}\p{Zl}\p{Zp}]*$/u, 'One command line'),
    notifyOnCompletion: z.boolean(),
  })
  .refine(({ formatOnWrite, formatCommand }) => !formatOnWrite || formatCommand !== '', 'A formatting command is required')
export type BotHooksConfig = z.infer<typeof BotHooksConfigSchema>

/**
 * Serves as the parameters of set too, so a caller sends the whole config, not just the changed
 * field.
 */
const botHooks = z.strictObject({ botId: IdSchema, config: BotHooksConfigSchema })

export const BotHooksMethods = {
  'botHooks.get': { params: z.strictObject({ botId: IdSchema }), result: botHooks },
  'botHooks.set': { params: botHooks, result: botHooks },
} as const satisfies MethodTable

export const BotHooksEvents = {
  'botHooks.changed': z.strictObject({ botId: IdSchema }),
} as const satisfies EventTable
