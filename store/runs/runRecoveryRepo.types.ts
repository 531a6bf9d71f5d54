import type { Run } from '#contract/runs/run.ts'

/** Its schema belongs beside the repository, with the budget of the workflow contract. */
export interface RunWorkflow {
  skillId: string
  version: number | null
  params: { name: string; value: string }[]
  inputs: { name: string; kind: 'folder' | 'file' | 'text'; value: string }[]
  folder?: string
  previous?: { folder: string; files: string[] }
  previousFromLedger?: boolean
  budget: unknown
}
export interface RunRecovery {
  runId: string
  rootRunId: string | null
  resumedFrom: string | null
  /** Null also when what is stored can't be read: recovery then refuses instead of guessing. */
  workflow: RunWorkflow | null
}

/** What a run needs to be resumed and its row doesn't hold. */
export interface RunRecoveryRepo {
  get(runId: string): RunRecovery | undefined
  root(runId: string): string | undefined
  record(runId: string, recovery: { rootRunId?: string; resumedFrom?: string; workflow?: RunWorkflow }): void
  place(runId: string, folders: { folder: string; previous?: RunWorkflow['previous'] }): void
  workflowCosts(skillId: string, version: number | null, scope: { groupId?: string; botId: string }, limit?: number): number[]
  queuedWorkflows(limit?: number): { run: Run; workflow: RunWorkflow | null }[]
}
