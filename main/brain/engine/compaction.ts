import { planCompaction, summarize } from '#platform/agent/compaction.ts'
import type { Extension } from '#platform/agent/extension.ts'

import type { Brain } from '../brain.ts'
import { agentErrorCode } from './agentError.ts'

/**
 * Puts a summary in the place of all but the latest turns whenever a session outgrows its model, also in the middle of
 * a run. A session that can't be made shorter stays as it is.
 */
export const compaction = ({ store, logger }: Brain, onCompacting: (isCompacting: boolean) => void): Extension => ({
  name: 'compaction',
  register(api) {
    api.on('session_before_compact', async ({ run: { session, model, signal } }) => {
      const plan = planCompaction(session.entries, Math.floor(model.contextWindow / 5))
      if (!plan) return undefined
      onCompacting(true)
      try {
        const entry = await summarize(plan, model, signal)
        // A secret that was mentioned once must not stay in all that follows.
        return { compaction: { ...entry, summary: store.redact(entry.summary) } }
      } catch (error) {
        signal.throwIfAborted()
        logger.warn({ module: 'run', event: 'compaction_failed', code: agentErrorCode(error) })
        return undefined
      } finally {
        onCompacting(false)
      }
    })
  },
})
