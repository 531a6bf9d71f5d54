import type { GroupTaskHandoff, HandoffPipeline, HandoffResult, HandoffSpec, HandoffState } from '#contract/groups/handoff.ts'

export interface Handoff {
  taskId: string
  spec: HandoffSpec
  pipeline: HandoffPipeline | null
  baseFolder: string | null
  returnOf: string | null
  state: HandoffState
  result: HandoffResult | null
  wakeRunId: string | null
}

/** What a coordinator expects from a task, and whether the delivery met it. */
export interface GroupHandoffsRepo {
  get(taskId: string): Handoff | undefined
  byWakeRun(runId: string): Handoff | undefined
  forWorkflowStep(workflowRunId: string, stepId: string, limit?: number): string[]
  create(handoff: Pick<Handoff, 'taskId' | 'spec' | 'baseFolder'> & Partial<Pick<Handoff, 'pipeline' | 'returnOf'>>): void
  /** Only the first result is kept. */
  setResult(taskId: string, result: HandoffResult): void
  setState(taskId: string, state: HandoffState, wakeRunId?: string): void
  confirmByUser(taskId: string): void
  view(taskId: string): GroupTaskHandoff | undefined
}
