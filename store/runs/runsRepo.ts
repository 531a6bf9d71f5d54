import type { Page } from '#contract/common/page.ts'
import { type Run, RunSchema, type RunStopCause, RunStopCauseSchema } from '#contract/runs/run.ts'

import type { SqlValue } from '../base/database.ts'
import { type Filter, limited, readPage } from '../base/page.ts'
import { insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import type { RunOutcome } from './runEventsRepo.ts'
import { endReplies, finalMessage, markEmptyCancelledWake, messageStatus } from './runReply.ts'
import { parseRun, runColumns, unfinished } from './runRow.ts'
import { type InterruptedRun, markInterrupted, recoverRuns } from './settleRuns.ts'

export type NewRun = Omit<Run, 'status' | 'createdAt' | 'startedAt' | 'finishedAt' | 'sessionFile' | 'stopReason' | 'errorCode'>

export interface RunScope {
  botId?: string | undefined
  groupId?: string | undefined
  conversationId?: string | undefined
  /** Only those that have not ended. */
  unfinished?: boolean | undefined
}

export type FinalStatus = 'done' | 'error' | 'aborted'

/**
 * One turn or job of a Bot each. A change counts only from the states that allow it, so of two callers that end a run
 * one does; and it stands in the run's event log as soon as it stands here.
 */
export class RunsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): Run | undefined {
    return this.#first('id = ?', id)
  }

  /** The run that a trigger caused. */
  trigger(key: string): Run | undefined {
    return this.#first('trigger_key = ?', key)
  }

  list(scope: RunScope, page: Page = {}): Run[] {
    const filters: Filter[] = []
    if (scope.conversationId) filters.push(['conversation_id', scope.conversationId])
    if (scope.groupId) filters.push(['group_id', scope.groupId])
    if (scope.botId) filters.push(['bot_id', scope.botId])
    const table = scope.unfinished ? `(SELECT * FROM runs WHERE ${unfinished}) AS runs` : 'runs'
    return readPage<Row>(this.#database, { table, columns: runColumns, timeColumn: 'created_at', page, filters }).map(parseRun)
  }

  create(fields: NewRun): Run {
    const run = RunSchema.parse({
      ...fields,
      status: 'queued',
      createdAt: now(),
      startedAt: null,
      finishedAt: null,
      sessionFile: null,
      stopReason: null,
      errorCode: null,
    })
    this.#database.transaction(() => {
      insertRow(this.#database, 'runs', { ...run, ancestry: JSON.stringify(run.ancestry) })
      this.#append(run, 'run.created', run.createdAt, { status: 'queued', runKind: run.kind, automatic: run.automatic })
    })
    return run
  }

  start(id: string): boolean {
    return this.#database.transaction(() => {
      const at = now()
      const sql = "UPDATE runs SET status = 'running', started_at = coalesce(started_at, ?) WHERE id = ? AND status = 'queued'"
      const started = this.#database.run(sql, at, id) > 0
      if (started) this.#append(this.get(id), 'run.started', at, { status: 'running' })
      return started
    })
  }

  setRunnerDevice(id: string, deviceId: string | null): boolean {
    const sql = "UPDATE runs SET runner_device_id = ?1 WHERE id = ?2 AND status = 'running' AND runner_device_id IS NOT ?1"
    return this.#database.run(sql, deviceId, id) > 0
  }

  /** The agent session file that the run writes. */
  session(id: string, file: string): void {
    this.#database.run("UPDATE runs SET session_file = ? WHERE id = ? AND status = 'running'", file, id)
  }

  /** Names the message that the run streams its answer into. */
  reply(id: string, messageId: string): boolean {
    const sql = `UPDATE runs SET message_id = ?1 WHERE id = ?2 AND status = 'running' AND EXISTS (
      SELECT 1 FROM messages WHERE id = ?1 AND run_id = runs.id AND bot_id = runs.bot_id
        AND conversation_id = runs.conversation_id AND role = 'assistant' AND status = 'streaming')`
    return this.#database.run(sql, messageId, id) > 0
  }

  /** Only for the person's own stop, which is told apart from every other. */
  requestUserStop(id: string): boolean {
    const sql = `UPDATE runs SET stop_reason = 'user_stopped' WHERE id = ? AND ${unfinished} AND stop_reason IS NOT 'user_stopped'`
    return this.#database.run(sql, id) > 0
  }

  /** The first stop keeps the cause, whatever stops the run again later. */
  recordStop(id: string, cause: RunStopCause): boolean {
    return this.#database.transaction(() => {
      const run = this.get(id)
      if (!run || this.#database.get("SELECT 1 FROM run_events WHERE run_id = ? AND kind = 'run.stopped'", id)) return false
      this.#append(run, 'run.stopped', now(), { cause })
      return true
    })
  }

  finish(id: string, status: FinalStatus, stopReason: string | null, errorCode: string | null = null): void {
    this.#database.transaction(() => {
      const at = now()
      const run = this.get(id)
      if (!run) return
      const stoppedByUser = status === 'aborted' && stopReason === 'aborted' && run.stopReason === 'user_stopped'
      const reason = stoppedByUser ? 'user_stopped' : stopReason
      const changed = this.#end(id, { status, stopReason: reason, errorCode }, unfinished, at)

      let messages = 0
      const replyStatus = messageStatus(status)
      if (replyStatus !== 'done' && run.messageId) {
        const end = { status: replyStatus, errorCode: errorCode ?? replyStatus, stopReason: reason, at }
        messages += endReplies(this.#store, end, "status = 'streaming' AND id = ?", run.messageId)
      }
      if (!changed) return
      this.#append(run, 'run.finished', at, { status, stopReason: reason, errorCode })
      if (status === 'aborted') messages += markEmptyCancelledWake(this.#store, id)
      if (messages > 0) this.appendMessageFinalized(run, at)
    })
  }

  /** Takes back a queued run that never reached the engine, together with the message that it was made with. */
  abandonQueued(id: string, reason: string): boolean {
    return this.#database.transaction(() => {
      const at = now()
      const outcome = { status: 'aborted', stopReason: reason, errorCode: 'aborted' } as const
      if (!this.#end(id, outcome, "status = 'queued'", at)) return false
      const end = { ...outcome, stopReason: 'aborted', at }
      const messages = endReplies(this.#store, end, "status = 'streaming' AND run_id = ?", id)
      const run = this.get(id)
      if (!run) return false
      this.recordStop(id, RunStopCauseSchema.safeParse({ code: reason }).data ?? { code: 'cancelled' })
      this.#append(run, 'run.finished', at, outcome)
      if (messages > 0) this.appendMessageFinalized(run, at)
      this.#store.runEvents.sealTerminal(id)
      return true
    })
  }

  /** At start-up: ends what an earlier process left unfinished, and names the runs that had started. */
  recover(): InterruptedRun[] {
    return recoverRuns(this.#store)
  }

  /** At shutdown: marks the runs that it cut off like those that a crash did, so that the person can go on with them. */
  markInterrupted(ids: readonly string[]): InterruptedRun[] {
    return markInterrupted(this.#store, ids)
  }

  appendMessageFinalized({ id, messageId }: Run, at: string): void {
    const message = finalMessage(this.#store, id, messageId)
    if (message) this.#store.runEvents.appendFinalized(id, message, at)
  }

  /** Runs at work or waiting, and those whose approval still waits: what the tray shows as busy. */
  activeCount(): number {
    const row = this.#database.get<{ count: number }>(
      `SELECT count(*) AS count FROM (
        SELECT id FROM runs WHERE ${unfinished} AND status IN ('running', 'waiting')
        UNION SELECT run_id FROM approvals WHERE status = 'pending' AND run_id IS NOT NULL)`,
    )
    return row?.count ?? 0
  }

  /** Whether the same Bot has run again in the same topic. */
  hasRunAfter(id: string): boolean {
    return this.#hasLater(id, '')
  }

  hasNewUserRunAfter(id: string): boolean {
    return this.#hasLater(id, 'AND later.automatic = 0')
  }

  hasActiveChild(id: string): boolean {
    return this.#exists("parent_run_id = ? AND status IN ('queued', 'running', 'stopping')", id)
  }

  hasActiveAutomatic(groupId: string): boolean {
    return this.#exists(`group_id = ? AND automatic = 1 AND ${unfinished}`, groupId)
  }

  hasActiveForTask(taskId: string, exceptId: string): boolean {
    return this.#exists(`task_id = ? AND id <> ? AND ${unfinished}`, taskId, exceptId)
  }

  /** Whether a cycle's runs, or what came of them in any other place, still work; background commands included. */
  hasActiveForCycle(groupId: string, cycleId: string): boolean {
    const row = this.#database.get(
      `WITH RECURSIVE work (id, status) AS (
        SELECT id, status FROM runs WHERE group_id = ? AND cycle_id = ?
        UNION SELECT runs.id, runs.status FROM runs JOIN work ON runs.parent_run_id = work.id
      )
      SELECT 1 FROM work WHERE ${unfinished}
        OR EXISTS (SELECT 1 FROM background_commands WHERE run_id = work.id AND background_commands.status = 'running')
      LIMIT 1`,
      groupId,
      cycleId,
    )
    return row !== undefined
  }

  childIds(id: string, limit = 50): string[] {
    return this.#ids('parent_run_id = ? ORDER BY rowid', id, limit)
  }

  taskRunIds(taskId: string, limit = 50): string[] {
    return this.#ids('task_id = ? ORDER BY created_at, id', taskId, limit)
  }

  latestForTask(taskId: string): Run | undefined {
    return this.#first('task_id = ? ORDER BY created_at DESC, id DESC', taskId)
  }

  /** The newest run that started because this run's work in the background had finished. */
  backgroundChild(id: string): Run | undefined {
    return this.#first(
      `trigger_key >= 'background_finished:' AND trigger_key < 'background_finished;' AND id IN (
        SELECT id FROM runs WHERE parent_run_id = ?1
        UNION SELECT done.run_id FROM background_commands AS command
          JOIN background_completion_runs AS done ON done.job_id = command.id WHERE command.run_id = ?1)
      ORDER BY rowid DESC`,
      id,
    )
  }

  /** The first run in which the Bot answered this message of the person in the group. */
  userReply(groupId: string, messageId: string, botId: string): Run | undefined {
    const where = "user_message_id = ? AND group_id = ? AND bot_id = ? AND kind = 'chat' AND automatic = 0"
    return this.#first(`${where} ORDER BY created_at, id`, messageId, groupId, botId)
  }

  get #database() {
    return this.#store.database
  }

  #first(where: string, ...values: SqlValue[]): Run | undefined {
    const row = this.#database.get<Row>(`SELECT ${runColumns} FROM runs WHERE ${where} LIMIT 1`, ...values)
    return row && parseRun(row)
  }

  #exists(where: string, ...values: SqlValue[]): boolean {
    return this.#database.get(`SELECT 1 FROM runs WHERE ${where} LIMIT 1`, ...values) !== undefined
  }

  #ids(where: string, id: string, limit: number): string[] {
    return this.#database.all<{ id: string }>(`SELECT id FROM runs WHERE ${where} LIMIT ?`, id, limited(limit, 200)).map((row) => row.id)
  }

  #hasLater(id: string, condition: string): boolean {
    const row = this.#database.get(
      `SELECT 1 FROM runs AS this JOIN runs AS later
        ON later.conversation_id = this.conversation_id AND later.bot_id = this.bot_id AND later.rowid > this.rowid
      WHERE this.id = ? ${condition} LIMIT 1`,
      id,
    )
    return row !== undefined
  }

  #end(id: string, { status, stopReason, errorCode }: RunOutcome, from: string, at: string): boolean {
    const sql = `UPDATE runs SET status = ?, stop_reason = ?, error_code = ?, finished_at = ? WHERE id = ? AND ${from}`
    return this.#database.run(sql, status, stopReason, errorCode, at, id) > 0
  }

  #append(run: Run | undefined, kind: string, at: string, payload: object): void {
    if (run) this.#store.runEvents.append({ runId: run.id, conversationId: run.conversationId, kind, at, payload })
  }
}
