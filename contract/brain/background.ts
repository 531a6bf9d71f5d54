import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { BackgroundPreferencesSchema } from '../wire/preferences.ts'

/** Tells the brain whether an interface is attached, or reads and writes the preferences that it keeps for the owner. */
export const BackgroundBrainRequestSchema = z.strictObject({
  type: z.literal('background-control'),
  id: IdSchema,
  operation: z.enum(['client', 'preferences']),
  connected: z.boolean().optional(),
  preferences: BackgroundPreferencesSchema.optional(),
})
export type BackgroundBrainRequest = z.infer<typeof BackgroundBrainRequestSchema>

export const BackgroundBrainReplySchema = z.strictObject({
  type: z.literal('background-reply'),
  id: IdSchema,
  ok: z.boolean(),
  preferences: BackgroundPreferencesSchema.optional(),
})
export type BackgroundBrainReply = z.infer<typeof BackgroundBrainReplySchema>
