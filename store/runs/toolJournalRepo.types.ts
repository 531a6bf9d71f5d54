/**
 * Shapes of the journal that records tool calls around their execution. An entry is created as
 * 'started' before the call runs, and finish or recover gives it a later state. byKey and identity
 * find an earlier entry of the same call, which restart can run again under its id.
 */
export type EffectClass = 'idempotent' | 'local_effect' | 'external'
export type ExecutionState = 'started' | 'done' | 'failed' | 'unknown'

export interface ToolExecution {
  id: string
  botId: string
  runId: string
  rootRunId: string
  attemptId: string
  toolCallId: string
  tool: string
  effectClass: EffectClass
  argsDigest: string
  ordinal: number
  idempotencyKey: string
  state: ExecutionState
  attempts: number
  resultDigest: string | null
  resultSummary: string | null
  createdAt: string
  updatedAt: string
  finishedAt: string | null
}
export type NewToolExecution = Omit<
  ToolExecution,
  'id' | 'state' | 'attempts' | 'resultDigest' | 'resultSummary' | 'createdAt' | 'updatedAt' | 'finishedAt'
>

/** Which side effects have happened, so that no retry repeats them. */
export interface ToolJournalRepo {
  get(id: string): ToolExecution | undefined
  require(id: string): ToolExecution
  byKey(idempotencyKey: string): ToolExecution | undefined
  identity(rootRunId: string, tool: string, argsDigest: string): ToolExecution[]
  create(execution: NewToolExecution): ToolExecution
  /**
   * Keeps the row but adds one to attempts and clears the old result and finish time; throws when
   * the id has no entry.
   */
  restart(id: string, attempt: Pick<ToolExecution, 'runId' | 'toolCallId' | 'attemptId'>): ToolExecution
  claim(id: string, attemptId: string): void
  finish(id: string, state: ExecutionState, result?: { digest?: string; summary?: string }): void
  /** At start-up: what was running may have happened. */
  recover(): ToolExecution[]
  /**
   * An `after` that names no entry gives the page from the oldest one.
   */
  forRun(runId: string, page?: { limit?: number; after?: string }): ToolExecution[]
  uncertain(runId: string, limit?: number): ToolExecution[]
  uncertainCount(runId: string): number
}
