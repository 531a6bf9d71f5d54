import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'

const line = z.int().positive().nullable()

export const MAX_REVIEW_FINDINGS = 200

/** What one run changed last, or all that isn't committed. */
export const ReviewScopeSchema = z.enum(['turn', 'uncommitted'])
export type ReviewScope = z.infer<typeof ReviewScopeSchema>

/** Whether findings still describe the folder. */
export const ReviewFreshnessSchema = z.enum(['checking', 'current', 'stale', 'unavailable'])
export type ReviewFreshness = z.infer<typeof ReviewFreshnessSchema>

/** What a reviewing Bot found in changed code. */
export const ReviewFindingSchema = z.strictObject({
  id: IdSchema,
  runId: IdSchema,
  /** Relative to the folder, with "/" between its parts. */
  path: z
    .string()
    .min(1)
    .check(maxLength(4096))
    .regex(/^[^\0\r\n]*$/),
  /** Null is the whole file. */
  line,
  endLine: line,
  severity: z.enum(['security', 'bug', 'suggestion']),
  message: z.string().min(1).check(maxLength(2000)),
  /** Ignored by the person, or sent back to be fixed. */
  state: z.enum(['open', 'dismissed', 'sent']),
  createdAt: datetime,
})
export type ReviewFinding = z.infer<typeof ReviewFindingSchema>

/** One review of a snapshot of a folder's files. */
export const ReviewSummarySchema = z.strictObject({
  id: IdSchema,
  botId: IdSchema,
  conversationId: IdSchema,
  parentRunId: IdSchema,
  taskId: IdSchema.nullable(),
  rootId: nameSchema,
  /** The Bot that reviewed, when it is not the topic's own. */
  reviewerBotId: IdSchema.optional(),
  status: z.enum(['capturing', 'queued', 'running', 'done', 'error', 'aborted', 'interrupted']),
  scope: ReviewScopeSchema,
  freshness: ReviewFreshnessSchema,
  findingsCount: countSchema,
  /** Identifies what was reviewed. */
  snapshotHash: DigestSchema,
  coverage: z.strictObject({ capturedFiles: countSchema, complete: z.boolean() }),
  createdAt: datetime,
  updatedAt: datetime,
})
export type ReviewSummary = z.infer<typeof ReviewSummarySchema>
