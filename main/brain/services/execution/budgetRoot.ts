import type { Run } from '#contract/runs/run.ts'
import type { Store } from '#store/store.ts'

/** How the triggers of runs begin that go on by themselves with what an earlier one has left. */
export const CONTINUATION_PREFIX = 'continuation:'

/** The run whose budget another one spends: where the work began that it belongs to. */
export function budgetRootOf(store: Store, run: Run): string {
  const firstAttempt = store.runRecovery.root(run.id)
  const begun = firstAttempt === undefined ? run : store.runs.get(firstAttempt)
  if (!begun) return run.id
  if (begun.kind === 'subtask') return store.childTasks.ofTopic(begun.conversationId)?.rootRunId ?? begun.id
  // The Bots of a group share what the person's request may cost.
  const isShared = begun.groupId !== null || begun.triggerKey?.startsWith(CONTINUATION_PREFIX)
  const parent = begun.parentRunId !== null && isShared ? store.runs.get(begun.parentRunId) : undefined
  return parent ? budgetRootOf(store, parent) : begun.id
}
