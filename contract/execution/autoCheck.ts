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

/** A Bot's settings; `stored` tells whether they are its own or the defaults. */
export const AutoCheckSettingsSchema = z.strictObject({
  botId: IdSchema,
  enabled: z.boolean(),
  rounds: AutoCheckRoundsSchema,
  stored: z.boolean(),
})
export type AutoCheckSettings = z.infer<typeof AutoCheckSettingsSchema>
