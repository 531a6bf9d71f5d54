import { randomUUID } from 'node:crypto'

import * as z from 'zod'

import { DigestSchema } from '#contract/common/digest.ts'
import { datetime } from '#contract/common/time.ts'

import type { SqlValue } from '../base/database.ts'
import { limited } from '../base/page.ts'
import { columns, insertRow, now, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** The most executions of one identity that a caller needs to look at; one more is read to show that there are others. */
export const TOOL_JOURNAL_IDENTITY_LIMIT = 200
const TOOL_JOURNAL_SUMMARY_LIMIT = 600
const maxPage = 200

const positive = z.int().min(1)

const executionSchema = z.strictObject({
  id: z.string(),
  botId: z.string(),
  /** The run, the attempt and the model's call that ran it last. */
  runId: z.string(),
  rootRunId: z.string(),
  attemptId: z.string(),
  toolCallId: z.string(),
  tool: z.string(),
  /** How safe it is to run the call again. */
  effectClass: z.enum(['idempotent', 'local_effect', 'external']),
  argsDigest: DigestSchema,
  /** Which call with the same tool and arguments it is under the root. */
  ordinal: positive,
  idempotencyKey: DigestSchema,
  state: z.enum(['started', 'done', 'failed', 'unknown']),
  attempts: positive,
  resultDigest: DigestSchema.nullable(),
  resultSummary: z.string().nullable(),
  createdAt: datetime,
  updatedAt: datetime,
  finishedAt: datetime.nullable(),
})
export type ToolExecution = z.infer<typeof executionSchema>
export type ExecutionState = ToolExecution['state']
export type NewToolExecution = Omit<
  ToolExecution,
  'id' | 'state' | 'attempts' | 'resultDigest' | 'resultSummary' | 'createdAt' | 'updatedAt' | 'finishedAt'
>

const executionColumns = columns(...executionSchema.keyof().options)
/** Written as in the index of the executions that may have happened. */
const isUncertain = "state IN ('started', 'unknown')"

/** Which tool calls have been executed and how they ended, so that no retry, resumption or restart repeats an effect. */
export class ToolJournalRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): ToolExecution | undefined {
    return this.#all('id = ?', id)[0]
  }

  require(id: string): ToolExecution {
    const execution = this.get(id)
    if (!execution) throw new Error('Tool journal entry missing')
    return execution
  }

  byKey(idempotencyKey: string): ToolExecution | undefined {
    return this.#all('idempotency_key = ?', idempotencyKey)[0]
  }

  /** The calls of one tool with the same arguments under a root run, in their order. */
  identity(rootRunId: string, tool: string, argsDigest: string): ToolExecution[] {
    const where = 'root_run_id = ? AND tool = ? AND args_digest = ? ORDER BY ordinal LIMIT ?'
    return this.#all(where, rootRunId, tool, argsDigest, TOOL_JOURNAL_IDENTITY_LIMIT + 1)
  }

  /** Before the call is executed. */
  create(call: NewToolExecution): ToolExecution {
    const at = now()
    const execution = executionSchema.parse({
      ...call,
      id: randomUUID(),
      state: 'started',
      attempts: 1,
      resultDigest: null,
      resultSummary: null,
      createdAt: at,
      updatedAt: at,
      finishedAt: null,
    })
    const { id: executionId, toolCallId, tool, effectClass, argsDigest, idempotencyKey, state } = execution
    this.#database.transaction(() => {
      insertRow(this.#database, 'tool_executions', execution)
      const payload = { executionId, toolCallId, tool, effectClass, argsDigest, idempotencyKey, state }
      this.#append(execution.runId, 'execution.started', at, payload)
    })
    return execution
  }

  /** Executes the same call anew: one that failed, or one that may safely happen twice. */
  restart(id: string, { runId, toolCallId, attemptId }: Pick<ToolExecution, 'runId' | 'toolCallId' | 'attemptId'>): ToolExecution {
    return this.#database.transaction(() => {
      const at = now()
      this.#database.run(
        `UPDATE tool_executions SET state = 'started', attempts = attempts + 1, run_id = ?, tool_call_id = ?, attempt_id = ?,
          result_digest = NULL, result_summary = NULL, finished_at = NULL, updated_at = ?
        WHERE id = ?`,
        runId,
        toolCallId,
        attemptId,
        at,
        id,
      )
      const execution = this.require(id)
      this.#append(runId, 'execution.restarted', at, { executionId: id, toolCallId, state: execution.state })
      return execution
    })
  }

  /** A later attempt takes the outcome instead of executing the call. */
  claim(id: string, attemptId: string): void {
    updateRow(this.#database, 'tool_executions', id, { attemptId, updatedAt: now() })
  }

  /** What is not given of the result stays as it was. */
  finish(id: string, state: ExecutionState, result: { digest?: string; summary?: string } = {}): void {
    const resultDigest = DigestSchema.optional().parse(result.digest) ?? null
    const resultSummary = result.summary?.slice(0, TOOL_JOURNAL_SUMMARY_LIMIT) ?? null
    this.#database.transaction(() => {
      const at = now()
      const execution = this.#database.get<{ runId: string }>(
        `UPDATE tool_executions SET state = ?, result_digest = coalesce(?, result_digest),
          result_summary = coalesce(?, result_summary), finished_at = ?, updated_at = ?
        WHERE id = ? RETURNING run_id AS runId`,
        state,
        resultDigest,
        resultSummary,
        at,
        at,
        id,
      )
      if (execution) this.#append(execution.runId, 'execution.finished', at, { executionId: id, state, resultDigest, resultSummary })
    })
  }

  /** At start-up: whatever was under way may have happened. Gives the executions as they were. */
  recover(): ToolExecution[] {
    return this.#database.transaction(() => {
      const at = now()
      const open = this.#all(`${isUncertain} AND state = 'started'`)
      for (const { id, runId } of open) {
        updateRow(this.#database, 'tool_executions', id, { state: 'unknown', finishedAt: at, updatedAt: at })
        this.#append(runId, 'execution.finished', at, { executionId: id, state: 'unknown' })
      }
      return open
    })
  }

  /** The run's executions after one of them, oldest first. */
  forRun(runId: string, { limit = 100, after }: { limit?: number; after?: string } = {}): ToolExecution[] {
    const last = after === undefined ? undefined : this.get(after)
    const where = 'run_id = ? AND (created_at, id) > (?, ?) ORDER BY created_at, id LIMIT ?'
    return this.#all(where, runId, last?.createdAt ?? '', last?.id ?? '', limited(limit, maxPage))
  }

  /** The run's last execution. */
  latest(runId: string): ToolExecution | undefined {
    return this.#all('run_id = ? ORDER BY created_at DESC, id DESC LIMIT 1', runId)[0]
  }

  /** Those of the run that may or may not have happened. */
  uncertain(runId: string, limit = 50): ToolExecution[] {
    return this.#all(`run_id = ? AND ${isUncertain} ORDER BY created_at, id LIMIT ?`, runId, limited(limit, maxPage))
  }

  uncertainCount(runId: string): number {
    const sql = `SELECT count(*) AS count FROM tool_executions WHERE run_id = ? AND ${isUncertain}`
    return this.#database.get<{ count: number }>(sql, runId)?.count ?? 0
  }

  get #database() {
    return this.#store.database
  }

  #all(where: string, ...values: SqlValue[]): ToolExecution[] {
    const sql = `SELECT ${executionColumns} FROM tool_executions WHERE ${where}`
    return this.#database.all<Row>(sql, ...values).map((row) => executionSchema.parse(row))
  }

  /** An execution outlives its run's record, an event doesn't. */
  #append(runId: string, kind: string, at: string, payload: object): void {
    const sql = 'SELECT conversation_id AS conversationId FROM runs WHERE id = ?'
    const run = this.#database.get<{ conversationId: string }>(sql, runId)
    if (run) this.#store.runEvents.append({ runId, conversationId: run.conversationId, kind, at, payload })
  }
}
