import { planCompaction, summarize } from '#platform/agent/compaction.ts'

import { agentErrorCode } from '../../engine/agentError.ts'
import { defineExtension } from '../extension.ts'

/**
 * Puts a summary in the place of all but the latest turns whenever a session outgrows its model, also in the middle of
 * a run. A session that can't be made shorter stays as it is.
 */
export const extensions = defineExtension((api, { store, logger }, { outlet }) => {
  api.on('session_before_compact', async ({ run: { session, model, signal } }) => {
    const plan = planCompaction(session.entries, Math.floor(model.contextWindow / 5))
    if (!plan) return undefined
    outlet.running({ compacting: true })
    try {
      const entry = await summarize(plan, model, signal)
      // A secret that was mentioned once must not stay in all that follows.
      return { compaction: { ...entry, summary: store.redact(entry.summary) } }
    } catch (error) {
      signal.throwIfAborted()
      logger.warn({ module: 'run', event: 'compaction_failed', code: agentErrorCode(error) })
      return undefined
    } finally {
      outlet.running()
    }
  })
})
