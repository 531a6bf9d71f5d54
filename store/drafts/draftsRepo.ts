import * as z from 'zod'

import type { ApprovalStatus } from '#contract/approvals/policy.ts'
import type { BotPage } from '#contract/common/page.ts'
import {
  DRAFT_CONTENT_LIMIT,
  type DraftMetadata,
  DraftMetadataSchema,
  type DraftStatus,
  type DraftView,
  DraftViewSchema,
} from '#contract/drafts/draft.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { readPage } from '../base/page.ts'
import { columns, columnsOf, insertRow, now, parseJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { type DraftPayload, DraftPayloadSchema } from './draftPayload.ts'

export type FinalDraftStatus = Exclude<DraftStatus, 'pending' | 'sending'>

const payloadLimit = 1024 * 1024
const maxExpired = 200

const draftTables = 'send_drafts JOIN approvals ON approvals.id = approval_id'
const viewFields = ['botId', 'conversationId', 'createdAt', 'expiresAt', 'request'] as const
const draftFields = ['approvalId', 'contentDigest', 'contentLength', 'edited', 'status', 'resolvedAt'] as const
const viewColumns = `${columnsOf('approvals', ...viewFields)}, ${columnsOf('send_drafts', ...draftFields)}`

/**
 * What Bots would send out, from the card that asks the person to the outcome. Each step is taken from the state that
 * allows it, so that of two decisions or two dispatches one counts, and stands in the run's event log together with it.
 */
export class DraftsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** For an approval that is stored already. */
  create(approvalId: string, metadata: DraftMetadata, payload: DraftPayload): void {
    const text = JSON.stringify(payload)
    if (Buffer.byteLength(payload.content) > DRAFT_CONTENT_LIMIT || Buffer.byteLength(text) > payloadLimit) {
      throw new RpcError(RpcErrorCodes.draftContentInvalid, 'draft_content_invalid')
    }
    DraftPayloadSchema.parse(payload)
    const { connectorId, identity, target, contentDigest, contentLength } = DraftMetadataSchema.parse(metadata)
    const status = 'pending'
    this.#database.transaction(() => {
      const draft = { approvalId, connectorId, identity, target, contentDigest, contentLength, status, payload: text }
      insertRow(this.#database, 'send_drafts', draft)
      this.#append(approvalId, 'draft.created', { connectorId, status, contentDigest, contentLength })
    })
  }

  get(approvalId: string): { view: DraftView; payload: DraftPayload } | undefined {
    const row = this.#database.get<Row>(
      `SELECT ${viewColumns}, payload FROM ${draftTables} WHERE approval_id = ?`,
      approvalId,
    )
    if (!row) return undefined
    const { payload, ...view } = row
    return { view: parseView(view), payload: DraftPayloadSchema.parse(parseJson(payload)) }
  }

  /** What a card in the topic's history shows. */
  status(approvalId: string, topicId: string): { status: DraftStatus } | undefined {
    const sql = `SELECT send_drafts.status FROM ${draftTables} WHERE approval_id = ? AND conversation_id = ?`
    return this.#database.get(sql, approvalId, topicId)
  }

  /** The drafts that the person can still decide about; a page may go on from one that was decided meanwhile. */
  list({ botId, ...page }: BotPage = {}): DraftView[] {
    const ofBot = botId === undefined ? [] : ([['botId', botId]] as const)
    return readPage<Row>(this.#database, {
      table: `(SELECT ${viewColumns}, approval_id AS id FROM ${draftTables} WHERE expires_at > strftime('%Y-%m-%dT%H:%M:%fZ'))`,
      columns: [...viewFields, ...draftFields].join(', '),
      timeColumn: 'createdAt',
      page,
      filters: [...ofBot, ['status', 'pending']],
      cursorFilters: ofBot,
    }).map(parseView)
  }

  /** Those that nobody decided about in time, the oldest first. */
  expired(): string[] {
    return this.#ids(
      `send_drafts.status = 'pending' AND expires_at <= ? ORDER BY expires_at, approval_id LIMIT ${maxExpired}`,
      now(),
    )
  }

  /** The draft that a tool call of the run made. */
  byCall(runId: string, toolCallId: string): string | undefined {
    return this.#ids('run_id = ? AND tool_call_id = ? LIMIT 1', runId, toolCallId)[0]
  }

  /** The first draft of the run that was made for this very operation. */
  byOperation(runId: string, callDigest: string): string | undefined {
    const where = "run_id = ? AND payload ->> '$.origin.callDigest' = ? ORDER BY created_at, approval_id LIMIT 1"
    return this.#ids(where, runId, callDigest)[0]
  }

  /** Whether a send of the run may have reached this target already; one that failed may have, too. */
  uncertainTarget(runId: string, connectorId: string, tool: string, targetDigest: string): boolean {
    const where = `run_id = ? AND connector_id = ? AND request ->> '$.draft.tool' = ?
      AND send_drafts.status IN ('sending', 'unknown', 'failed')
      AND (payload ->> '$.contentField' IS NULL OR payload ->> '$.targetDigest' = ?) LIMIT 1`
    return this.#ids(where, runId, connectorId, tool, targetDigest).length > 0
  }

  /** The person's decision, with the content as they left it. */
  claim(approvalId: string, action: 'send' | 'discard', content: string, contentDigest: string, edited: boolean): void {
    this.#database.transaction(() => {
      const draft = this.get(approvalId)
      if (!draft) throw new RpcError(RpcErrorCodes.draftUnavailable, 'draft_unavailable')
      if (draft.view.status !== 'pending') throw new RpcError(RpcErrorCodes.draftResolved, 'draft_already_resolved')
      const status = action === 'send' ? 'sending' : 'discarded'
      this.#database.run(
        `UPDATE send_drafts SET status = ?, content_digest = ?, content_length = ?, edited = ?, payload = ?, resolved_at = ?
        WHERE approval_id = ?`,
        status,
        contentDigest,
        Buffer.byteLength(content),
        Number(edited),
        JSON.stringify({ ...draft.payload, content }),
        now(),
        approvalId,
      )
      this.#append(approvalId, 'draft.status', { status, edited })
    })
  }

  /** Lets the caller send, once. Whatever happens to the machine from here on, the draft isn't sent again. */
  beginDispatch(approvalId: string): void {
    this.#database.durableTransaction(() => {
      const sql =
        "UPDATE send_drafts SET dispatch_started = 1 WHERE approval_id = ? AND status = 'sending' AND dispatch_started = 0"
      const started = this.#database.run(sql, approvalId) > 0
      if (!started) throw new RpcError(RpcErrorCodes.draftResolved, 'draft_already_dispatched')
      this.#append(approvalId, 'draft.dispatch_started')
    })
  }

  /** A draft that has its outcome keeps it. */
  finish(approvalId: string, status: FinalDraftStatus): void {
    this.#database.transaction(() => this.#settle(approvalId, status, now()))
  }

  /**
   * At start-up, before anything is sent: a send that was under way may have gone out, and nobody can decide any more about
   * a draft whose approval has ended. The approvals of both end with them.
   */
  recover(): void {
    this.#database.transaction(() => {
      const at = now()
      const settle = (status: FinalDraftStatus, ids: string[]): void =>
        ids.forEach((id) => this.#settle(id, status, at, { recovered: true }))
      settle('unknown', this.#ids("send_drafts.status = 'sending'"))
      settle(
        'expired',
        this.#ids("send_drafts.status = 'pending' AND (approvals.status <> 'pending' OR expires_at <= ?)", at),
      )

      // The plus makes SQLite begin with the few waiting approvals and not with every draft that ever ended like this.
      const resolve = (status: ApprovalStatus, ids: string[]): void =>
        ids.forEach((id) => this.#resolveApproval(id, status, at))
      resolve('allowed', this.#ids("approvals.status = 'pending' AND +send_drafts.status = 'unknown'"))
      resolve('expired', this.#ids("approvals.status = 'pending' AND +send_drafts.status = 'expired'"))
    })
  }

  /** The run and the topic that the draft belongs to. */
  scope(approvalId: string): { runId: string; conversationId: string } | undefined {
    const sql = `SELECT ${columns('runId', 'conversationId')} FROM approvals WHERE id = ? AND run_id IS NOT NULL AND conversation_id IS NOT NULL`
    return this.#database.get(sql, approvalId)
  }

  get #database() {
    return this.#store.database
  }

  #ids(where: string, ...values: string[]): string[] {
    const sql = `SELECT approval_id AS id FROM ${draftTables} WHERE ${where}`
    return this.#database.all<{ id: string }>(sql, ...values).map(({ id }) => id)
  }

  #settle(approvalId: string, status: FinalDraftStatus, at: string, facts: object = {}): void {
    const sql =
      "UPDATE send_drafts SET status = ?, resolved_at = ? WHERE approval_id = ? AND status IN ('pending', 'sending')"
    const settled = this.#database.run(sql, status, at, approvalId) > 0
    if (settled) this.#append(approvalId, 'draft.status', { status, ...facts }, at)
  }

  #resolveApproval(id: string, status: ApprovalStatus, at: string): void {
    this.#database.run('UPDATE approvals SET status = ?, resolved_at = ? WHERE id = ?', status, at, id)
    this.#append(id, 'approval.resolved', { status, remembered: false, recovered: true }, at)
  }

  #append(approvalId: string, kind: string, facts: object = {}, at = now()): void {
    const scope = this.scope(approvalId)
    if (scope) this.#store.runEvents.append({ ...scope, kind, at, payload: { approvalId, ...facts } })
  }
}

const requestSchema = z.object({ draft: DraftMetadataSchema })

/** The card as the approval recorded it, with the digest and the length of what would be sent now. */
function parseView({ request, contentDigest, contentLength, ...row }: Row): DraftView {
  const { draft } = requestSchema.parse(parseJson(request))
  return DraftViewSchema.parse({ ...row, edited: row.edited === 1, draft: { ...draft, contentDigest, contentLength } })
}
