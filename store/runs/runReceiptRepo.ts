import { type AuditDetail, AuditDetailSchema } from '#contract/audit/detail.ts'
import { type AuditKind, AuditKindSchema } from '#contract/audit/kind.ts'
import { countSchema, IdSchema } from '#contract/common/id.ts'
import type { MemoryScope } from '#contract/memory/memory.ts'
import { type DeliveryEvidence, DeliveryEvidenceSchema } from '#contract/receipts/evidence.ts'
import type { CodeAnalysis } from '#contract/tools/toolCall.ts'

import type { SqlValue } from '../base/database.ts'
import { defined, parseJson, readText } from '../base/rows.ts'
import { readCodeAnalysis } from '../messages/toolCallRow.ts'
import type { Store } from '../store.ts'
import { childModels, type ModelName, type ReplyFacts, replyFacts, usedMemoryIds } from './replyFacts.ts'
import { receiptFingerprint } from './receiptFingerprint.ts'

/** The only kinds of activity that a receipt tells about. */
const RECEIPT_AUDIT_KINDS: readonly AuditKind[] = [
  'file.read',
  'web.fetched',
  'search.sent',
  'connector.called',
  'phone.data_read',
  'messages.read',
  'exec.finished',
  'exec.background.started',
  'exec.background.stopped',
  'file.written',
  'file.sent',
  'image.finished',
  'collaboration.queued',
  'policy.denied',
  'autocheck.finished',
]
const AUDIT_ROWS = 5000
const EVIDENCE_ROWS = 200
const maxConnectors = 50

export interface StatusCount {
  status: string
  count: number
}

export interface ToolCount extends StatusCount {
  tool: string
  /** Those that the topic's automatic approval let through without a card. */
  yolo: number
}

interface UsedMemory {
  id: string
  /** Null, like the text, once the memory is deleted. */
  scope: MemoryScope | null
  text: string | null
}

/**
 * The facts that a run's receipt is made of. A receipt may be kept while its fingerprint stays the same, but for the texts
 * of memories, the names of connectors and whether a screenshot can still be shown: those are read anew each time.
 */
export class RunReceiptRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  fingerprint(runId: string, rootRunId: string): string | undefined {
    return receiptFingerprint(this.#database, IdSchema.parse(runId), rootRunId)
  }

  /** What the run did, oldest first; entries that can't be read are left out. */
  audit(runId: string): { rows: { kind: AuditKind; detail: AuditDetail }[]; truncated: boolean } {
    const stored = this.#database.all<{ kind: string; detail: string }>(
      `SELECT kind, detail FROM audit_log WHERE run_id = ? AND kind IN (SELECT value FROM json_each(?))
      ORDER BY at, id LIMIT ${AUDIT_ROWS + 1}`,
      IdSchema.parse(runId),
      JSON.stringify(RECEIPT_AUDIT_KINDS),
    )
    const rows = stored.slice(0, AUDIT_ROWS).flatMap((row) => {
      const kind = AuditKindSchema.safeParse(row.kind).data
      const detail = AuditDetailSchema.safeParse(parseJson(row.detail)).data
      return kind && detail ? [{ kind, detail }] : []
    })
    return { rows, truncated: stored.length > AUDIT_ROWS }
  }

  approvals(runId: string): StatusCount[] {
    const sql = 'SELECT status, count(*) AS count FROM approvals WHERE run_id = ? GROUP BY status'
    return this.#database.all(sql, IdSchema.parse(runId))
  }

  tools(runId: string): (ToolCount & { codeAnalysis?: CodeAnalysis })[] {
    const rows = this.#database.all<ToolCount & { codeAnalysis: string | null }>(
      `SELECT tool, code_analysis AS codeAnalysis, tool_calls.status, count(yolo_risk) AS yolo, count(*) AS count
      FROM messages JOIN tool_calls ON message_id = messages.id WHERE run_id = ?
      GROUP BY tool, tool_calls.status, code_analysis`,
      IdSchema.parse(runId),
    )
    return rows.map((row) => defined({ ...row, codeAnalysis: readCodeAnalysis(row.codeAnalysis) }))
  }

  /** A root run answers for the evidence of all that came of it. */
  evidence(rootRunId: string, runId: string): DeliveryEvidence[] {
    const rows = this.#database.all<{ payload: string }>(
      `SELECT payload_json AS payload FROM delivery_evidence WHERE root_run_id = ?1 AND ?2 IN (root_run_id, run_id)
      ORDER BY created_at, id LIMIT ${EVIDENCE_ROWS}`,
      IdSchema.parse(rootRunId),
      IdSchema.parse(runId),
    )
    return rows.flatMap(({ payload }) => DeliveryEvidenceSchema.safeParse(parseJson(payload)).data ?? [])
  }

  childTasks(rootRunId: string, runId: string): StatusCount[] {
    return this.#database.all(
      'SELECT status, count(*) AS count FROM task_instances WHERE root_run_id = ? AND parent_run_id = ? GROUP BY status',
      IdSchema.parse(rootRunId),
      IdSchema.parse(runId),
    )
  }

  /** The models that the run's child tasks really ran on. */
  childModels(rootRunId: string, runId: string, limit: number): ModelName[] {
    return childModels(this.#database, IdSchema.parse(rootRunId), IdSchema.parse(runId), countSchema.parse(limit))
  }

  /** Whether other runs spend from the same budget; a continuation is known by how its trigger's key begins. */
  sharesBudget(rootRunId: string, runId: string, continuationPrefix: string): boolean {
    return (
      rootRunId !== runId ||
      this.#exists('task_instances WHERE root_run_id = ?', rootRunId) ||
      this.#exists('runs WHERE parent_run_id = ?1 AND substr(trigger_key, 1, length(?2)) = ?2', rootRunId, continuationPrefix)
    )
  }

  connectorNames(ids: readonly string[]): Map<string, string> {
    const known = [...new Set(ids)].filter((id) => IdSchema.safeParse(id).success).slice(0, maxConnectors)
    if (known.length === 0) return new Map()
    const sql = 'SELECT id, name FROM connectors WHERE id IN (SELECT value FROM json_each(?))'
    const connectors = this.#database.all<{ id: string; name: string }>(sql, JSON.stringify(known))
    return new Map(connectors.map(({ id, name }) => [id, name]))
  }

  /** The memories that were put before the model, in their present wording. */
  usedMemories(messageId: string, limit: number): { total: number; items: UsedMemory[] } {
    const ids = usedMemoryIds(this.#usage(messageId))
    const items = this.#database.all<UsedMemory>(
      `SELECT used.value AS id, scope, text
      FROM json_each(?) AS used LEFT JOIN scoped_memories ON scoped_memories.id = used.value ORDER BY used.key`,
      JSON.stringify(ids.slice(0, countSchema.parse(limit))),
    )
    return { total: ids.length, items }
  }

  replyFacts(messageId: string): ReplyFacts {
    return replyFacts(this.#usage(messageId))
  }

  /** What really went out of the messages that the run drafted. */
  sentDrafts(runId: string): number {
    const sql = `SELECT count(*) AS count FROM approvals JOIN send_drafts ON approval_id = approvals.id
      WHERE run_id = ? AND send_drafts.status = 'sent'`
    return this.#database.get<{ count: number }>(sql, IdSchema.parse(runId))?.count ?? 0
  }

  updatedPlan(runId: string): boolean {
    const calls = "messages JOIN tool_calls ON message_id = messages.id WHERE run_id = ? AND tool = 'todo_update'"
    return this.#exists(calls, IdSchema.parse(runId))
  }

  isSubtask(runId: string): boolean {
    return this.#exists('task_attempts WHERE run_id = ?', IdSchema.parse(runId))
  }

  get #database() {
    return this.#store.database
  }

  #exists(from: string, ...values: SqlValue[]): boolean {
    return this.#database.get(`SELECT 1 FROM ${from} LIMIT 1`, ...values) !== undefined
  }

  #usage(messageId: string): unknown {
    const row = this.#database.get<{ usage: string | null }>('SELECT usage FROM messages WHERE id = ?', messageId)
    return readText(row?.usage)
  }
}
