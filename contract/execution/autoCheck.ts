import * as z from 'zod'

import { IdSchema } from '../common/id.ts'

export const AutoCheckRoundsSchema = z.int().min(0).max(3)

/** A command that checks a folder after a Bot changed code in it. */
export const AutoCheckCommandSchema = z
  .string()
  .trim()
  .min(1)
  .max(1000)
  .regex(/^[^\p{Cc}\p{Zl}\p{Zp}]*$/u, 'One line without control characters')

/** A Bot's settings; `stored` tells whether they are its own or the defaults. */
export const AutoCheckSettingsSchema = z.strictObject({
  botId: IdSchema,
  enabled: z.boolean(),
  rounds: AutoCheckRoundsSchema,
  stored: z.boolean(),
})
export type AutoCheckSettings = z.infer<typeof AutoCheckSettingsSchema>
