import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'

/** How often a Bot may mend what a check found. */
export const AutoCheckRoundsSchema = z.int().min(0).max(3)
export const AUTO_CHECK_DEFAULT_ROUNDS = 2

/** A command that checks a folder after a Bot changed code in it. */
export const AutoCheckCommandSchema = z
  .string()
  .trim()
  .min(1)
  .check(maxLength(1000))
  .regex(/^[^\p{Cc}\p{Zl}\p{Zp}]*$/u, 'One line without control characters')

export const MAX_CHECK_COMMANDS = 3
/** They run in this order. */
export const AutoCheckCommandsSchema = z.array(AutoCheckCommandSchema).min(1).max(MAX_CHECK_COMMANDS)

/** A Bot's settings; `stored` tells whether they are its own or the defaults. */
export const AutoCheckSettingsSchema = z.strictObject({
  botId: IdSchema,
  enabled: z.boolean(),
  rounds: AutoCheckRoundsSchema,
  stored: z.boolean(),
})
export type AutoCheckSettings = z.infer<typeof AutoCheckSettingsSchema>
