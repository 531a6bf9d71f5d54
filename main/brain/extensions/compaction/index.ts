import { planCompaction, summarize, type CompactionPlan } from '#platform/agent/compaction.ts'
import { contextBudget, contextOf, contextTokens } from '#platform/agent/context.ts'
import type { ActiveRun } from '#platform/agent/extension.ts'
import type { NewCompaction } from '#platform/agent/session.ts'

import { agentErrorCode } from '../../engine/agentError.ts'
import { compaction as words } from '../../words/compaction.ts'
import { defineExtension } from '../extension.ts'

/** A summary that is being written while the run goes on. */
interface Draft {
  readonly finished: Promise<NewCompaction | undefined>
  isReady: boolean
}

/**
 * Puts a summary in the place of all but the latest turns whenever a session outgrows its model, also in the middle of
 * a run. It is begun while tools work and there is still room, so that nobody waits for it. A session that can't be made
 * shorter stays as it is.
 */
export const extensions = defineExtension((api, { store, logger }, { outlet }) => {
  let draft: Draft | undefined
  let lastPlanned: string | null | undefined
  const settled = new AbortController()

  const write = async (plan: CompactionPlan, run: ActiveRun): Promise<NewCompaction | undefined> => {
    const signal = AbortSignal.any([run.signal, settled.signal])
    try {
      const entry = await summarize(plan, run.model, words, signal)
      // A secret that was mentioned once must not stay in all that follows.
      return { ...entry, summary: store.redact(entry.summary) }
    } catch (error) {
      if (!signal.aborted) logger.warn({ module: 'run', event: 'compaction_failed', code: agentErrorCode(error) })
      return undefined
    }
  }

  /** What the draft came to, if the session still has what follows it. */
  const takeDraft = async ({ session }: ActiveRun): Promise<NewCompaction | undefined> => {
    const made = await draft?.finished
    draft = undefined
    return session.entries.some(({ id }) => id === made?.firstKeptId) ? made : undefined
  }

  api.on('tool_execution_start', ({ run }) => {
    const { session, model } = run
    if (draft || contextTokens(contextOf(session.entries)) < contextBudget(model.contextWindow).backgroundFromTokens) return
    const plan = planBeforeTurn(run)
    // What failed a moment ago would only fail again.
    if (!plan || plan.firstKeptId === lastPlanned) return
    lastPlanned = plan.firstKeptId
    const begun: Draft = { finished: write(plan, run), isReady: false }
    void begun.finished.then(() => {
      begun.isReady = true
    })
    draft = begun
  })
  api.on('turn_end', async ({ run, outcome, entries }) => {
    if (outcome !== 'completed' || entries.length > 0 || !draft?.isReady) return undefined
    const made = await takeDraft(run)
    return made && { entries: [made] }
  })
  api.on('agent_settled', () => settled.abort())
  api.on('session_before_compact', async ({ run }) => {
    const plan = planCompaction(run.session.entries, keptTokens(run))
    if (!draft && !plan) return undefined
    outlet.running({ compacting: true })
    try {
      const compaction = await takeDraft(run) ?? (plan && await write(plan, run))
      run.signal.throwIfAborted()
      return { compaction }
    } finally {
      outlet.running()
    }
  })
})

const keptTokens = ({ model }: ActiveRun): number => Math.floor(model.contextWindow / 5)

/** A plan that keeps the turn whose tools are at work. */
function planBeforeTurn(run: ActiveRun): CompactionPlan | undefined {
  const { entries } = run.session
  const turn = entries.findLastIndex((entry) => entry.type === 'message' && entry.message.role === 'assistant')
  const plan = planCompaction(entries.slice(0, turn), keptTokens(run))
  return plan && { ...plan, firstKeptId: plan.firstKeptId ?? entries[turn]?.id ?? null }
}
