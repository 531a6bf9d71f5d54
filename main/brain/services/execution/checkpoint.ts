import type { ExecutionCheckpoint } from '#contract/execution/task.ts'
import type { ToolExecution } from '#store/runs/toolJournalRepo.ts'

const phases = { started: 'dispatch', done: 'settled', failed: 'settled', unknown: 'interrupted' } as const
const outcomes = { started: null, done: 'done', failed: 'error', unknown: 'unknown' } as const

/** The last tool step of a run, as pages show how far it came. */
export const checkpointOf = ({ runId, toolCallId, tool, state, effectClass, resultSummary, updatedAt }: ToolExecution): ExecutionCheckpoint => ({
  runId, toolCallId, tool, updatedAt,
  phase: phases[state],
  outcome: outcomes[state],
  sideEffectsPossible: effectClass !== 'idempotent',
  summary: resultSummary ?? '',
})
