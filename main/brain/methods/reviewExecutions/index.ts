/*
 * Serves stored reviews to the Bot and conversation they belong to. The list gives summaries page
 * by page straight from the store. The other two methods look one review up by its id, check whose
 * it is, and ask the review service for its freshness under the caller's signal.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { StoredReview } from '#store/runs/reviewExecutionsRepo.ts'

import { services as reviewsOf } from '../../services/reviews/index.ts'
import { defineMethods } from '../handlers.ts'

const DEFAULT_LIMIT = 20

export const methods = defineMethods((brain) => {
  const { reviews } = brain.store
  // An id that belongs to another Bot or conversation fails just like one that doesn't exist, so
  // the answer doesn't reveal which it was.
  const find = ({ botId, conversationId, id }: { botId: string; conversationId: string; id: string }): StoredReview => {
    const review = reviews.get(id)
    if (review?.summary.botId === botId && review.summary.conversationId === conversationId) return review
    throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_review')
  }
  return {
    'reviewExecutions.list': ({ botId, conversationId, rootId, before, limit = DEFAULT_LIMIT }) => {
      const items = reviews.list({ botId, conversationId }, { limit, ...(before && { before }), ...(rootId && { rootId }) }).map(({ summary }) => summary)
      // A full page gives its last id as the next `before`, a shorter one ends the list. When
      // exactly 20 reviews exist and the limit is 20, one more call comes back empty and with
      // null.
      return { items, next: items.length === limit ? items.at(-1)?.id ?? null : null }
    },
    'reviewExecutions.get': async (params, { signal }) => {
      const review = find(params)
      return { ...review.summary, freshness: await reviewsOf(brain).freshness(review, signal) }
    },
    'reviewExecutions.findings': async (params, { signal }) => {
      const review = find(params)
      const { id: reviewId, snapshotHash } = review.summary
      return { reviewId, snapshotHash, freshness: await reviewsOf(brain).freshness(review, signal), ...reviews.findings(reviewId) }
    },
  }
})
