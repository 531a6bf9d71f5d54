import { services as checkpointsOf } from '../../services/checkpoints/index.ts'
import { services as reviewsOf } from '../../services/reviews/index.ts'
import { reviews as words } from '../../words/reviews.ts'
import { defineExtension } from '../extension.ts'

/** Has each Bot's changes reviewed by themselves for which the person wants that, and lets the Bot mend what is wrong once. */
export const extensions = defineExtension((api, brain, run) => {
  const { kind, bot } = run.request
  const { store } = brain
  let hasReviewed = false

  api.on('before_agent_start', () => {
    // Nobody else can use it, and the reviewer needs nothing else of its group.
    if (store.reviews.forRun(run.id)) api.setActiveTools([...new Set([...api.activeTools(), 'review_finding'])])
  })
  api.on('agent_before_settle', async ({ stopReason, continueWith }) => {
    if (!bot.autoReview || kind === 'subtask' || stopReason !== 'stop' || continueWith !== undefined || hasReviewed) return undefined
    if ((await checkpointsOf(brain).changesOf(run)).length === 0) return undefined
    hasReviewed = true
    const found = await reviewsOf(brain).reviewQuietly(run)
    const wrong = found.filter(({ severity }) => severity !== 'suggestion')
    return wrong.length > 0 ? { continueWith: words.mend(wrong) } : undefined
  })
}, { isLast: true })
