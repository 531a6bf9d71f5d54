import * as z from 'zod'

import { IdSchema } from '../common/id.ts'

/** Null drops the offer; only a list of Bots applies it. */
export const ProviderImportDecisionSchema = z.strictObject({
  id: IdSchema,
  botIds: z.array(IdSchema).min(1).max(500).nullable(),
})
export type ProviderImportDecision = z.infer<typeof ProviderImportDecisionSchema>

export const ProviderImportResultSchema = z.strictObject({ ok: z.literal(true) })
