import * as z from 'zod'

import { BotSchema } from '../bots/bot.ts'
import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { MAX_REVIEW_FINDINGS, ReviewFindingSchema, ReviewFreshnessSchema, ReviewScopeSchema } from './review.ts'
import { ChangesTargetFields, ChangesTargetSchema, INVALID_CHANGES_TARGET, isChangesTarget } from './target.ts'

const { checking: _, ...known } = ReviewFreshnessSchema.enum

/** Who may review the code of a conversation's Bot, and who does. */
export const ReviewersSchema = z.strictObject({
  /** Whose code it is. */
  authorId: IdSchema,
  reviewerId: IdSchema,
  /** The one that is saved for the author. */
  defaultId: IdSchema.nullable(),
  recommendedId: IdSchema,
  /** No Bot was made from the built-in role for it yet. */
  builtinMissing: z.boolean(),
  bots: z
    .array(BotSchema.pick({ id: true, name: true, modelId: true, avatarShape: true, avatarColor: true, avatarEyes: true, avatarImage: true, role: true }))
    .max(200),
})
export type Reviewers = z.infer<typeof ReviewersSchema>

export const ChangesReviewMethods = {
  /** What the latest review of the folder found. */
  'changes.reviews': {
    params: ChangesTargetSchema,
    result: z.strictObject({
      runId: IdSchema.nullable(),
      freshness: z.enum(known),
      findings: z.array(ReviewFindingSchema).max(MAX_REVIEW_FINDINGS),
      /** When it was not the conversation's own Bot. */
      reviewerName: z.string().check(maxLength(200)).optional(),
    }),
  },
  /** The runs that review the folder now; each replaces the earlier findings when it is done. */
  'changes.reviewStart': { params: ChangesTargetSchema, result: z.strictObject({ runIds: z.array(IdSchema).max(6) }) },
  'changes.reviewers': { params: ChangesTargetSchema, result: ReviewersSchema },
  /** Chooses who does the next review, once. */
  'changes.reviewerSet': {
    params: z
      .strictObject({ ...ChangesTargetFields, botId: IdSchema, review: z.strictObject({ scope: ReviewScopeSchema }).optional() })
      .refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: ok,
  },
  'changes.reviewUpdate': {
    params: z
      .strictObject({ ...ChangesTargetFields, ids: z.array(IdSchema).min(1).max(MAX_REVIEW_FINDINGS), state: ReviewFindingSchema.shape.state })
      .refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: ok,
  },
} as const satisfies MethodTable
