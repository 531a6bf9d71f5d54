import { randomUUID } from 'node:crypto'

import { type Approval, ApprovalSchema } from '#contract/approvals/approval.ts'
import type { ApprovalFinalStatus } from '#contract/approvals/policy.ts'
import type { BotPage, Page } from '#contract/common/page.ts'

import type { SqlValue } from '../base/database.ts'
import { defaultPageLimit, type Filter, readPage } from '../base/page.ts'
import { columns, defined, insertRow, now, readText, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

export type NewApproval = Omit<Approval, 'id' | 'status' | 'remembered' | 'superseded' | 'createdAt' | 'resolvedAt'>

export interface ApprovalPage extends BotPage {
  source?: Approval['source']
  routineRunId?: string
}

const rowFields = [
  'id',
  'botId',
  'conversationId',
  'runId',
  'messageId',
  'toolCallId',
  'routineRunId',
  'status',
  'remembered',
  'risk',
  'createdAt',
  'expiresAt',
  'resolvedAt',
] as const
const approvalColumns = columns(...rowFields, 'request')

const source = "coalesce(request ->> '$.source', iif(routine_run_id IS NULL, 'chat', 'routine'))"

/** Past its time such a card ends; every other one pauses, and can still be answered once. */
const expires = `(routine_run_id IS NOT NULL OR request -> '$.draft' IS NOT NULL OR request -> '$.connectorNetworkSite' IS NOT NULL
  OR request ->> '$.category' = 'settings_change')`

/** The cards on which Bots ask the person whether they may do something. Each ends once, whoever ends it first. */
export class ApprovalsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** Asks, and marks the tool call that waits for the answer. */
  create(card: NewApproval): Approval {
    const approval = ApprovalSchema.parse({
      ...card,
      id: randomUUID(),
      status: 'pending',
      remembered: false,
      createdAt: now(),
      resolvedAt: null,
    })
    const { id, botId, conversationId, runId, messageId, toolCallId, routineRunId, status, remembered, risk, createdAt, expiresAt, resolvedAt, ...request } = approval
    const row = { id, botId, conversationId, runId, messageId, toolCallId, routineRunId, status, remembered, risk, createdAt, expiresAt, resolvedAt }
    this.#database.transaction(() => {
      insertRow(this.#database, 'approvals', { ...row, request: JSON.stringify(request) })
      this.#database.run('UPDATE tool_calls SET approval_id = ? WHERE message_id = ? AND tool_call_id = ?', id, messageId, toolCallId)
      this.#append(approval, 'approval.requested', { category: approval.category, risk })
    })
    return approval
  }

  get(id: string): Approval | undefined {
    return this.#all('id = ?', id)[0]
  }

  /** Nothing when the card had ended already. It is superseded when its conversation went on without it. */
  resolve(id: string, status: ApprovalFinalStatus, { remembered = false, superseded = false } = {}): Approval | undefined {
    return this.#database.transaction(() => {
      const ended = this.#database.run(
        `UPDATE approvals SET status = ?, remembered = ?, resolved_at = ?,
          request = iif(?, json_set(request, '$.superseded', json('true')), request)
        WHERE id = ? AND status = 'pending'`,
        status,
        Number(remembered),
        now(),
        Number(superseded),
        id,
      )
      const approval = ended ? this.get(id) : undefined
      if (approval) this.#append(approval, 'approval.resolved', { status, remembered })
      return approval
    })
  }

  /** The cards that wait, newest first. */
  pending({ botId, source: from, routineRunId, ...page }: ApprovalPage = {}): Approval[] {
    const scope: Filter[] = []
    if (botId !== undefined) scope.push(['bot_id', botId])
    if (from !== undefined) scope.push([source, from])
    if (routineRunId !== undefined) scope.push(['routine_run_id', routineRunId])
    const query = { table: 'approvals', columns: approvalColumns, timeColumn: 'created_at', page, cursorFilters: scope }
    return this.#read(readPage<Row>(this.#database, { ...query, filters: [['status', 'pending'], ...scope] }))
  }

  /** The cards that end now because nobody answered in time, the oldest first. */
  expired(at = now()): Approval[] {
    return this.#all(`status = 'pending' AND expires_at <= ? AND ${expires} ORDER BY expires_at, id LIMIT 200`, at)
  }

  /** The cards of a topic that nobody answered in time and that wait on. */
  paused(topicId: string, at = now()): Approval[] {
    return this.#all(`status = 'pending' AND conversation_id = ? AND expires_at <= ? AND NOT ${expires} ORDER BY created_at, id`, topicId, at)
  }

  /** Every card of a group's topic and its threads, newest first. */
  timeline(groupId: string, topicId: string, { since = '', before, limit = defaultPageLimit }: Page & { since?: string } = {}): Approval[] {
    return this.#all(
      `conversation_id IN (SELECT id FROM conversations WHERE group_id = ?1 AND ?2 IN (id, thread_of)) AND created_at >= ?3
        AND (?4 IS NULL OR (created_at, id) < (SELECT created_at, id FROM approvals WHERE id = ?4))
      ORDER BY created_at DESC, id DESC LIMIT ?5`,
      groupId,
      topicId,
      since,
      before ?? null,
      limit,
    )
  }

  /** The card that has waited longest in the group, and the main topic under which it stands. */
  focus(groupId: string): { topicId: string; approvalId: string } | undefined {
    return this.#database.get(
      `SELECT coalesce(topic.thread_of, topic.id) AS topicId, approvals.id AS approvalId
      FROM approvals JOIN conversations AS topic ON topic.id = conversation_id
      WHERE status = 'pending' AND topic.group_id = ? ORDER BY approvals.created_at, approvals.id LIMIT 1`,
      groupId,
    )
  }

  get #database() {
    return this.#store.database
  }

  #all(where: string, ...values: SqlValue[]): Approval[] {
    return this.#read(this.#database.all<Row>(`SELECT ${approvalColumns} FROM approvals WHERE ${where}`, ...values))
  }

  /** A card that can't be read can't be answered either, and holds up no other. */
  #read(rows: readonly Row[]): Approval[] {
    return rows.flatMap(({ request, ...row }) => {
      const card = { ...Object(readText(request)), ...row, remembered: row.remembered === 1 }
      const { data } = ApprovalSchema.safeParse(defined(card))
      if (!data) this.#store.passedOver(`approvals.${row.id}`)
      return data ?? []
    })
  }

  #append({ id: approvalId, runId, conversationId }: Approval, kind: string, facts: object): void {
    if (conversationId) this.#store.runEvents.append({ runId, conversationId, kind, payload: { approvalId, ...facts } })
  }
}
