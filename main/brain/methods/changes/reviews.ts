/*
 * Shows the latest review of a target with its findings, and passes on the choice of reviewer and
 * the new states of findings. Showing and updating both look up the latest review anew, so neither
 * depends on an earlier call.
 */
import { services as reviewsOf } from '../../services/reviews/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const reviews = reviewsOf(brain)
  const { store } = brain
  return {
    'changes.reviews': async (target, { signal }) => {
      const review = await reviews.latest(target)
      // Not having been reviewed is a normal state, answered with an empty result and not with an
      // error.
      if (!review) return { runId: null, freshness: 'unavailable', findings: [] }
      const { id, taskId, reviewerBotId } = review.summary
      const reviewer = reviewerBotId === undefined ? undefined : store.bots.get(reviewerBotId)
      // runId is null when the review has no task, the task is gone or it has no run. The name is
      // cut to 200 characters, and left out if the reviewer is no longer in the store.
      return {
        runId: (taskId && store.childTasks.get(taskId)?.summary.runId) || null,
        freshness: await reviews.freshness(review, signal),
        findings: store.reviews.findings(id).findings,
        ...(reviewer && { reviewerName: reviewer.name.slice(0, 200) }),
      }
    },
    'changes.reviewStart': async (target) => ({ runIds: await reviews.underWay(target) }),
    'changes.reviewers': (target) => reviews.reviewers(target),
    'changes.reviewerSet': ({ botId, review, ...target }) => {
      reviews.choose(target, botId, review?.scope)
      return { ok: true }
    },
    'changes.reviewUpdate': async ({ ids, state, ...target }) => {
      const review = await reviews.latest(target)
      // Without a review there is nothing to update, and the call still succeeds.
      if (review) reviews.update(review, ids, state)
      return { ok: true }
    },
  }
})
