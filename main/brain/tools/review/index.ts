import * as z from 'zod'

import { ReviewFindingSchema, ReviewScopeSchema } from '#contract/changes/review.ts'

import { services as reviewsOf } from '../../services/reviews/index.ts'
import { reviews as words } from '../../words/reviews.ts'
import { defineTool } from '../tool.ts'

/** Few conversations need them. */
const loaded = { group: 'review', exposure: 'deferred' } as const

export const tools = {
  review_start: defineTool({
    ...loaded,
    description: 'Have changed code reviewed by the Bot that the person chose for it, and wait for its findings: what the latest turn with changes did ("turn"), or all that isn\'t committed ("uncommitted"). Use it when the person wants a review.',
    schema: z.strictObject({ scope: ReviewScopeSchema.optional(), focus: z.string().max(1000).optional().describe('What matters most') }),
    attributes: { readOnly: true },
  }, (brain, run) => async (wanted, { id, signal }) => {
    const review = await reviewsOf(brain).review(run, id, wanted, signal)
    return words.report(review, brain.store.reviews.findings(review.summary.id).findings)
  }),

  review_read: defineTool({
    ...loaded,
    description: 'Read what the latest review of the main working folder found, and what the person decided about each finding.',
    schema: z.strictObject({}),
    attributes: { readOnly: true },
    parallel: true,
  }, (brain, run) => async () => {
    const review = await reviewsOf(brain).latestFor(run)
    return review ? words.report(review, brain.store.reviews.findings(review.summary.id).findings) : words.none
  }),

  review_finding: defineTool({
    ...loaded,
    description: 'Record one finding of your review. The path is relative to the main working folder; the lines are those of the file as it is now, and without any the finding is about the whole file.',
    schema: z.strictObject({
      path: z.string().min(1).max(4096),
      line: z.int().min(1).optional(),
      endLine: z.int().min(1).optional(),
      severity: ReviewFindingSchema.shape.severity,
      message: z.string().min(1).max(2000).describe('What goes wrong and when, and how to mend it'),
    }),
    attributes: { readOnly: true },
  }, (brain, run) => async ({ path, line = null, endLine = null, severity, message }) => {
    const last = line === null ? null : Math.max(line, endLine ?? line)
    reviewsOf(brain).add(run, { path, line, endLine: last, severity, message })
    return words.recorded
  }),
}
