import * as z from 'zod'

import { ReviewSummarySchema } from '../changes/review.ts'
import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ToolStatusSchema } from '../tools/toolCall.ts'

const evidence = {
  id: IdSchema,
  botId: IdSchema,
  conversationId: IdSchema,
  rootRunId: IdSchema,
  runId: IdSchema,
  createdAt: datetime,
}

/** What a Bot's claim that work is done rests on. */
export const DeliveryEvidenceSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    ...evidence,
    kind: z.literal('command'),
    toolCallId: nameSchema.optional(),
    toolStatus: ToolStatusSchema,
    exitCode: z.int().nullable(),
    durationMs: countSchema.nullable(),
    logAvailable: z.boolean(),
  }),
  z.strictObject({
    ...evidence,
    kind: z.literal('screenshot'),
    computerStepId: IdSchema,
    /** The picture can still be shown. */
    available: z.boolean(),
  }),
  z.strictObject({ ...evidence, kind: z.literal('review'), review: ReviewSummarySchema }),
  /** A claim that no record backs. */
  z.strictObject({
    ...evidence,
    kind: z.literal('unverified'),
    label: z.string().min(1).check(maxLength(500)),
    /** Who marked it as such. */
    source: z.enum(['user', 'agent']),
  }),
])
export type DeliveryEvidence = z.infer<typeof DeliveryEvidenceSchema>
