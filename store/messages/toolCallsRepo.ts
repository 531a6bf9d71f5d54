/*
 * Keeps tool calls as rows of tool_calls and reports their start and outcome as events of the run.
 * create writes the row and a tool.called event; update changes the row and appends a tool.result
 * once the status moves to something other than running. recover closes calls found open at a
 * start in the same two steps. In these three the row and its event share one transaction, so an
 * append that throws also undoes the row. The other methods look calls up by id, message or run,
 * or mark their risk.
 */
import { randomUUID } from 'node:crypto'

import type * as z from 'zod'

import type { Risk } from '#contract/approvals/policy.ts'
import { type Page, PageSchema } from '#contract/common/page.ts'
import { type ToolCallRecord, ToolCallRecordSchema, type ToolStatus } from '#contract/tools/toolCall.ts'

import type { SqlValue } from '../base/database.ts'
import { refuse } from '../base/errors.ts'
import { defaultPageLimit } from '../base/page.ts'
import { defined, insertRow, now, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { parseToolCall, parseToolRecord, type StoredToolCall, toolCallColumns, toolCallTables, toolRecordColumns } from './toolCallRow.ts'

/**
 * Checked against the ids as given, duplicates included: 201 ids are refused even if they all name
 * one message.
 */
const maxMessages = 200
/**
 * recentForRun quietly lowers a larger limit to this, whereas forMessages refuses.
 */
const maxRecentCalls = 50

/**
 * toolCallId comes from the caller and is stored beside the record's own id, which create makes.
 * get and update take the record's id.
 */
export interface NewToolCall {
  messageId: string
  toolCallId: string
  tool: string
  summary: string
  status?: ToolStatus
  logPath?: string | null
}

/**
 * What an update may touch. The ids, the tool and createdAt are not among these fields, so they
 * stay as create wrote them.
 */
const changeSchema = ToolCallRecordSchema.pick({
  summary: true,
  status: true,
  exitCode: true,
  durationMs: true,
  finishedAt: true,
  denialReason: true,
  codeAnalysis: true,
  settingsAction: true,
  inputTranslation: true,
}).partial()

/** `performance` is what the tool measured of itself; its duration is the one that counts. */
export type ToolCallChange = z.infer<typeof changeSchema> & {
  logPath?: string | null
  /**
   * Only durationMs reaches the row. The other facts travel in the tool.result event, so they are
   * dropped when the update appends none.
   */
  performance?: { durationMs: number; [fact: string]: string | number | boolean | null }
}

/** The tool calls of each reply, from the start to their outcome. */
export class ToolCallsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  create({ messageId, logPath = null, status = 'running', ...call }: NewToolCall): StoredToolCall {
    // Parsing comes before the transaction, so a call that doesn't fit the schema throws with
    // nothing written.
    const record = ToolCallRecordSchema.parse({
      ...call,
      id: randomUUID(),
      status,
      exitCode: null,
      durationMs: null,
      createdAt: now(),
      finishedAt: null,
    })
    const { id, toolCallId, tool, summary, createdAt } = record
    this.#database.transaction(() => {
      insertRow(this.#database, 'tool_calls', { id, messageId, toolCallId, tool, summary, status, logPath, createdAt })
      this.#append(messageId, 'tool.called', createdAt, { toolCallRecordId: id, toolCallId, tool, status, summary })
    })
    return { ...record, messageId, logPath }
  }

  /** What a change doesn't name stays as it is. */
  update(id: string, { logPath, performance, ...change }: ToolCallChange): StoredToolCall | undefined {
    // With performance.durationMs 120 and change.durationMs 150, 120 is stored. With neither, the
    // value is undefined and the column keeps what it has.
    const durationMs = performance?.durationMs ?? change.durationMs
    const { codeAnalysis, settingsAction, ...changes } = changeSchema.parse({ ...change, durationMs })
    // The two objects are stored as JSON text. The && lets null and undefined through unchanged,
    // so null can still clear a column.
    const values = defined({
      ...changes,
      codeAnalysis: codeAnalysis && JSON.stringify(codeAnalysis),
      settingsAction: settingsAction && JSON.stringify(settingsAction),
      logPath,
    })
    return this.#database.transaction(() => {
      // Read inside the transaction, since the status compared below must be the one the row had
      // just before this write.
      const current = this.get(id)
      // An unknown id gives undefined; a change that names nothing gives the row back without a
      // write.
      if (!current || Object.keys(values).length === 0) return current
      updateRow(this.#database, 'tool_calls', id, values)
      const updated = this.get(id)
      // Pending to running appends nothing, running to aborted appends one result, and a later
      // change that leaves the status aborted appends no second one.
      if (updated && updated.status !== current.status && updated.status !== 'running') this.#appendResult(updated, performance)
      return updated
    })
  }

  get(id: string): StoredToolCall | undefined {
    const row = this.#database.get<Row>(`SELECT ${toolCallColumns} FROM ${toolCallTables} WHERE tool_calls.id = ?`, id)
    return row && parseToolCall(row)
  }

  /** The calls of one message, newest first. */
  list(messageId: string, page: Page = {}): StoredToolCall[] {
    const { before, limit = defaultPageLimit } = PageSchema.parse(page)
    const order = 'ORDER BY tool_calls.created_at DESC, tool_calls.id DESC LIMIT ?'
    if (before === undefined) return this.#all(`tool_calls.message_id = ? ${order}`, messageId, limit)
    // The pair of time and id keeps the page boundary exact when several calls share a created_at.
    // If before names no call of this message, the subquery is null, the comparison is never true
    // and the page is empty.
    return this.#all(
      `tool_calls.message_id = ? AND (tool_calls.created_at, tool_calls.id) <
        (SELECT created_at, id FROM tool_calls WHERE id = ? AND message_id = ?) ${order}`,
      messageId,
      before,
      messageId,
      limit,
    )
  }

  /** Each message's calls, oldest first; messages without any are left out. */
  forMessages(messageIds: readonly string[]): Map<string, ToolCallRecord[]> {
    const result = new Map<string, ToolCallRecord[]>()
    if (messageIds.length === 0) return result
    if (messageIds.length > maxMessages) refuse('Too many messages')
    // The ids go in as one JSON array, so a single placeholder serves however many there are.
    // rowid settles the order of calls with the same created_at.
    const rows = this.#database.all<Row>(
      `SELECT ${toolRecordColumns}, tool_calls.message_id AS messageId FROM ${toolCallTables}
      WHERE tool_calls.message_id IN (SELECT value FROM json_each(?)) ORDER BY tool_calls.created_at, tool_calls.rowid`,
      JSON.stringify(messageIds),
    )
    for (const { messageId, ...row } of rows) {
      const record = parseToolRecord(row)
      const records = result.get(String(messageId))
      if (records) records.push(record)
      else result.set(String(messageId), [record])
    }
    return result
  }

  /** The run's latest calls of one tool, and how many there were. */
  recentForRun(runId: string, tool: string, limit: number): { calls: StoredToolCall[]; total: number } {
    const ofRun = 'tool = ? AND tool_calls.message_id IN (SELECT id FROM messages WHERE run_id = ?)'
    // The limit is held between 0 and 50: 80 becomes 50 and -3 becomes 0. SQLite reads a negative
    // LIMIT as no limit at all, hence the lower bound.
    const calls = this.#all(
      `${ofRun} ORDER BY tool_calls.created_at DESC, tool_calls.rowid DESC LIMIT ?`,
      tool,
      runId,
      Math.min(Math.max(limit, 0), maxRecentCalls),
    )
    // Counted without the limit, so total can be larger than the number of calls returned.
    const count = this.#database.get<{ total: number }>(`SELECT count(*) AS total FROM tool_calls WHERE ${ofRun}`, tool, runId)
    return { calls, total: count?.total ?? 0 }
  }

  /** The file that holds the output of the run, or of one of its calls. */
  getLogPath(runId: string, toolCallId?: string): string | undefined {
    // A null ?2 switches the filter by call off. Two distinct paths are enough to show a conflict,
    // so the query stops there.
    const rows = this.#database.all<{ path: string }>(
      `SELECT DISTINCT log_path AS path FROM tool_calls
      WHERE message_id IN (SELECT id FROM messages WHERE run_id = ?1) AND log_path IS NOT NULL AND (?2 IS NULL OR tool_call_id = ?2)
      LIMIT 2`,
      runId,
      toolCallId ?? null,
    )
    // Calls that share one path count once through DISTINCT; no path at all gives undefined.
    if (rows.length > 1) refuse('Conflicting run log paths')
    return rows[0]?.path
  }

  /** The Bot that speaks in the run. */
  runBot(runId: string): string | undefined {
    return this.#database.get<{ botId: string }>(
      "SELECT bot_id AS botId FROM messages WHERE run_id = ? AND bot_id IS NOT NULL AND role <> 'user' LIMIT 1",
      runId,
    )?.botId
  }

  /** The topic's automatic approval let the call through. "danger" is never lowered. */
  markYolo(id: string, risk: Risk): void {
    // IS NOT also matches rows whose yolo_risk is still null. With <> the comparison would yield
    // null and those rows would never be marked.
    this.#database.run("UPDATE tool_calls SET yolo_risk = ? WHERE id = ? AND yolo_risk IS NOT 'danger'", risk, id)
  }

  /** The same for the calls that waited for a card when automatic approval was turned on. */
  markYoloApproval(approvalId: string, risk: Risk): void {
    this.#database.run("UPDATE tool_calls SET yolo_risk = ? WHERE approval_id = ? AND yolo_risk IS NOT 'danger'", risk, approvalId)
  }

  /** Ends the calls that an earlier process left open, except those of runs that wait while nobody attends them. */
  recover(): void {
    this.#database.transaction(() => {
      const at = now()
      const open = this.#all(
        `tool_calls.status IN ('pending', 'running') AND NOT EXISTS (
          SELECT 1 FROM parked_unattended_runs AS parked JOIN runs ON runs.id = parked.run_id
          WHERE runs.message_id = tool_calls.message_id)`,
      )
      for (const { id, messageId, toolCallId, tool, durationMs } of open) {
        // Written directly and not through update, which would append a tool.result of its own
        // without timingUnavailable.
        updateRow(this.#database, 'tool_calls', id, { status: 'aborted', finishedAt: at })
        // How long the tool really ran is unknown: the time until this start was not spent in it.
        const payload = { toolCallRecordId: id, toolCallId, tool, durationMs, timingUnavailable: 'restart', status: 'aborted' }
        this.#append(messageId, 'tool.result', at, payload)
      }
    })
  }

  /** The run that wrote the message, when there is one. */
  scope(messageId: string): { runId: string; conversationId: string } | undefined {
    return this.#database.get(
      'SELECT run_id AS runId, conversation_id AS conversationId FROM messages WHERE id = ? AND run_id IS NOT NULL',
      messageId,
    )
  }

  get #database() {
    return this.#store.database
  }

  /**
   * where goes into the SQL text as it stands and may carry ORDER BY and LIMIT too; values must
   * follow the order of its placeholders.
   */
  #all(where: string, ...values: SqlValue[]): StoredToolCall[] {
    return this.#database.all<Row>(`SELECT ${toolCallColumns} FROM ${toolCallTables} WHERE ${where}`, ...values).map(parseToolCall)
  }

  /**
   * Later spreads win: a fact in performance replaces a field of the same name taken from the
   * call, and the payload made from the summary replaces both.
   */
  #appendResult(call: StoredToolCall, performance: ToolCallChange['performance']): void {
    const { id: toolCallRecordId, toolCallId, tool, status, exitCode, durationMs, codeAnalysis, denialReason } = call
    this.#append(call.messageId, 'tool.result', call.finishedAt ?? now(), {
      toolCallRecordId,
      toolCallId,
      tool,
      status,
      exitCode,
      durationMs,
      codeAnalysis,
      reasonCode: denialReason,
      ...performance,
      ...this.#store.runEvents.toolResultPayload(call.summary),
    })
  }

  #append(messageId: string, kind: string, at: string, payload: object): void {
    // Calls of a message that belongs to no run are stored without events.
    const run = this.scope(messageId)
    if (run) this.#store.runEvents.append({ ...run, kind, at, payload })
  }
}
