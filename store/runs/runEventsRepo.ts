import type { Message } from '#contract/chat/message.ts'

import type { SqlValue } from '../base/database.ts'
import { refuse } from '../base/errors.ts'
import { columns, now, parseJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { type SessionCandidate, sessionFactSeq, sessionTailCandidates } from './sessionCandidates.ts'
import { type ToolResultPayload, toolResultPayload } from './toolResultFile.ts'

/** An event without its content, which never leaves the brain. */
export interface PublicRunEvent {
  seq: number
  runId: string | null
  conversationId: string | null
  kind: string
  at: string
}

export interface RunEvent extends PublicRunEvent {
  payload: unknown
  sessionEntryId: string | null
}

export interface NewRunEvent {
  runId: string
  conversationId: string
  /** Such as "run.finished". */
  kind: string
  payload?: object
  /** When it happened, if not now. */
  at?: string
  /** The entry of the agent session file that the event stands for. */
  sessionEntryId?: string
}

export interface RunOutcome {
  status: string
  stopReason: string | null
  errorCode: string | null
}

export interface RunState {
  runId: string
  conversationId: string
  created: boolean
  started: boolean
  terminal: RunOutcome | null
  interrupted: boolean
  latestSeq: number
}

const publicColumns = columns('seq', 'runId', 'conversationId', 'kind', 'at')
const allColumns = `${publicColumns}, ${columns('payload', 'sessionEntryId')}`
const kindPattern = /^[a-z][a-z0-9_.-]{0,79}$/

/**
 * What happened in every run, in one sequence. Whoever changes a fact of a run appends its event in the same
 * transaction, so neither is ever there without the other.
 */
export class RunEventsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  append({ runId, conversationId, kind, payload = {}, at = now(), sessionEntryId }: NewRunEvent): RunEvent {
    if (!runId || !conversationId) refuse('Run event identity required')
    if (!kindPattern.test(kind)) refuse('Invalid run event kind')
    const row = this.#database.get<Row>(
      `INSERT INTO run_events (run_id, conversation_id, kind, at, payload, session_entry_id) VALUES (?, ?, ?, ?, ?, ?)
      RETURNING ${allColumns}`,
      runId,
      conversationId,
      kind,
      at,
      JSON.stringify(payload),
      sessionEntryId ?? null,
    )
    if (!row) throw new Error('Run event append failed')
    return parseEvent(row)
  }

  /** The run's message reached its final state. */
  appendFinalized(runId: string, message: Pick<Message, 'id' | 'conversationId' | 'role' | 'status' | 'content'> & { errorCode: string | null }, at: string): void {
    const { id: messageId, conversationId, role, status, content, errorCode } = message
    const payload = { messageId, role, status, content, contentLength: Buffer.byteLength(content), errorCode }
    this.append({ runId, conversationId, kind: 'message.finalized', at, payload })
  }

  /**
   * Marks that the history of a final run is complete, once whoever adds to it has finished. Nothing for a run that
   * isn't final; the same event when it is sealed already.
   */
  sealTerminal(runId: string): RunEvent | undefined {
    if (!runId) refuse('Run event identity required')
    return this.#database.transaction(() => {
      const seal = this.#database.get<Row>(`SELECT ${allColumns} FROM run_events WHERE run_id = ? AND kind = 'run.sealed'`, runId)
      if (seal) return parseEvent(seal)
      const run = this.#database.get<RunOutcome & { conversationId: string }>(
        `SELECT ${columns('conversationId', 'status', 'stopReason', 'errorCode')} FROM runs
        WHERE id = ? AND status IN ('done', 'error', 'aborted') AND finished_at IS NOT NULL`,
        runId,
      )
      if (!run) return undefined
      const { conversationId, ...payload } = run
      this.#database.run('UPDATE runs SET sealed = 1 WHERE id = ?', runId)
      return this.append({ runId, conversationId, kind: 'run.sealed', payload })
    })
  }

  /** Taken before a walk with `sealTerminalPage`, it keeps runs that start meanwhile out of it. */
  latestRunRowId(): number {
    return this.#database.get<{ id: number }>('SELECT coalesce(max(rowid), 0) AS id FROM runs')?.id ?? 0
  }

  /** Seals a page of the runs that ended without a seal; the walk goes on after `last` and ends with an empty page. */
  sealTerminalPage({ after = '', limit = 200, maxRunRowId = Number.MAX_SAFE_INTEGER } = {}): { count: number; last: string } {
    checkInteger(limit, 1, 500, 'Invalid terminal seal limit')
    checkInteger(maxRunRowId, 0, Number.MAX_SAFE_INTEGER, 'Invalid terminal seal snapshot')
    const runs = this.#database.all<{ id: string }>(
      `SELECT id FROM runs
      WHERE sealed = 0 AND finished_at IS NOT NULL AND status IN ('done', 'error', 'aborted') AND id > ? AND rowid <= ?
      ORDER BY id LIMIT ?`,
      after,
      maxRunRowId,
      limit,
    )
    this.#database.transaction(() => runs.forEach(({ id }) => void this.sealTerminal(id)))
    return { count: runs.length, last: runs.at(-1)?.id ?? after }
  }

  /** The events of all runs after a number, whole; with a prefix only those kinds. */
  after(seq: number, limit = 200, kindPrefix = ''): RunEvent[] {
    checkInteger(seq, 0, Number.MAX_SAFE_INTEGER, 'Invalid event cursor')
    checkInteger(limit, 1, 500, 'Invalid event limit')
    const sql = `SELECT ${allColumns} FROM run_events WHERE seq > ? AND substr(kind, 1, length(?)) = ? ORDER BY seq LIMIT ?`
    return this.#database.all<Row>(sql, seq, kindPrefix, kindPrefix, limit).map(parseEvent)
  }

  /** The run's events after a number. Once `settled`, the reader has seen all that will ever be there. */
  publicPage(runId: string, afterSeq: number, limit = 200): { events: PublicRunEvent[]; hasMore: boolean; settled: boolean } {
    if (!runId) refuse('Run event identity required')
    checkInteger(afterSeq, 0, Number.MAX_SAFE_INTEGER, 'Invalid event cursor')
    checkInteger(limit, 1, 200, 'Invalid event limit')
    return this.#database.readTransaction(() => {
      const rows = this.#database.all<PublicRunEvent>(
        `SELECT ${publicColumns} FROM run_events WHERE run_id = ? AND seq > ? ORDER BY seq LIMIT ?`,
        runId,
        afterSeq,
        limit + 1,
      )
      const events = rows.slice(0, limit)
      const hasMore = rows.length > limit
      const sealed = "SELECT 1 FROM run_events WHERE run_id = ? AND kind = 'run.sealed' AND seq <= ?"
      const settled = !hasMore && this.#database.get(sealed, runId, events.at(-1)?.seq ?? afterSeq) !== undefined
      return { events, hasMore, settled }
    })
  }

  latestSeq(): number {
    return this.#database.get<{ seq: number }>('SELECT coalesce(max(seq), 0) AS seq FROM run_events')?.seq ?? 0
  }

  /** The life of a run as its events tell it, which recovery believes before any table that changes. */
  state(runId: string): RunState | undefined {
    const events = this.#ofRun(runId, "kind IN ('run.created', 'run.started', 'run.finished', 'run.interrupted')")
    const conversationId = events[0]?.conversationId
    if (!conversationId || events.some((event) => event.conversationId !== conversationId)) return undefined

    const state: RunState = { runId, conversationId, created: false, started: false, terminal: null, interrupted: false, latestSeq: 0 }
    for (const { seq, kind, payload } of events) {
      const facts = objectPayload(payload)
      if (kind === 'run.created') state.created = true
      if (kind === 'run.started') state.started = true
      if (kind === 'run.finished') {
        state.terminal = { status: text(facts.status) ?? '', stopReason: text(facts.stopReason), errorCode: text(facts.errorCode) }
        if (state.terminal.stopReason === 'interrupted') state.interrupted = true
      }
      if (kind === 'run.interrupted') {
        state.interrupted = true
        if (state.terminal) {
          state.terminal.status = text(facts.status) ?? state.terminal.status
          state.terminal.stopReason = text(facts.stopReason) ?? state.terminal.stopReason
          state.terminal.errorCode = text(facts.errorCode) ?? state.terminal.errorCode
        }
      }
      state.latestSeq = seq
    }
    return state
  }

  /** The call with the model's id that has started and not ended, when there is one. */
  pendingToolCall(runId: string, conversationId: string, toolCallId: string): { seq: number; tool: string } | undefined {
    const events = this.#ofRun(
      runId,
      "conversation_id = ? AND kind IN ('tool.called', 'tool.result') AND payload ->> '$.toolCallId' = ?",
      conversationId,
      toolCallId,
    )
    const last = events.at(-1)
    const tool = last?.kind === 'tool.called' ? text(objectPayload(last.payload).tool) : null
    return last && tool !== null ? { seq: last.seq, tool } : undefined
  }

  /** What start-up compares to find the agent session files that lag behind the log. */
  sessionTailCandidates(after = '', limit = 100): SessionCandidate[] {
    return sessionTailCandidates(this.#database, after, limit)
  }

  sessionFactSeq(file: string): number {
    return sessionFactSeq(this.#database, file)
  }

  /** What an event keeps of a tool's result, from which secrets have been removed already. */
  toolResultPayload(summary: string): ToolResultPayload {
    return toolResultPayload(this.#store.dataFolder, summary)
  }

  get #database() {
    return this.#store.database
  }

  #ofRun(runId: string, where: string, ...values: SqlValue[]): RunEvent[] {
    const sql = `SELECT ${allColumns} FROM run_events WHERE run_id = ? AND ${where} ORDER BY seq`
    return this.#database.all<Row>(sql, runId, ...values).map(parseEvent)
  }
}

function parseEvent(row: Row): RunEvent {
  return {
    seq: Number(row.seq),
    runId: text(row.runId),
    conversationId: text(row.conversationId),
    kind: String(row.kind),
    at: String(row.at),
    payload: parseJson(row.payload),
    sessionEntryId: text(row.sessionEntryId),
  }
}

export const objectPayload = (payload: unknown): Record<string, unknown> =>
  typeof payload === 'object' && payload !== null && !Array.isArray(payload) ? { ...payload } : {}

const text = (value: unknown): string | null => (typeof value === 'string' ? value : null)

function checkInteger(value: number, min: number, max: number, reason: string): void {
  if (!Number.isSafeInteger(value) || value < min || value > max) refuse(reason)
}
