import * as z from 'zod'

import { IdSchema } from './id.ts'

/** Which part of a list is wanted: from the newest backwards, or from the last item of the previous page. */
export const PageSchema = z.strictObject({
  before: IdSchema.optional(),
  limit: z.int().min(1).max(200).optional(),
})
export type Page = z.infer<typeof PageSchema>

export const BotPageSchema = PageSchema.extend({ botId: IdSchema.optional() })
export type BotPage = z.infer<typeof BotPageSchema>
