/*
 * Stores proof of work as JSON, next to the columns by which it is looked up. Root run, kind and
 * source together name one record, and whoever reports the same source again gets the stored one
 * back. Reads take only the payload and parse it with the contract's schema, so the JSON and not
 * the columns decides what callers see.
 */
import type { Page } from '#contract/common/page.ts'
import { type DeliveryEvidence, DeliveryEvidenceSchema } from '#contract/receipts/evidence.ts'

import type { SqlValue } from '../base/database.ts'
import { readPage } from '../base/page.ts'
import { insertRow, parseJson, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { topicPage, type TopicScope } from './topicPage.ts'

interface EvidenceRow {
  payload: string
}

const payloadColumn = 'payload_json AS payload'

/** What Bots offer as proof of their work. The first record of a source stays. */
export class DeliveryEvidenceRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** Whose work a tool call was. */
  toolRun(toolCallRecordId: string): { runId: string; botId: string; conversationId: string | null } | undefined {
    // The message's own Bot comes first, and the conversation's Bot stands in when the message
    // names none. A call whose message belongs to no run gives undefined.
    return this.#database.get(
      `SELECT run_id AS runId, coalesce(messages.bot_id, conversations.bot_id) AS botId, conversation_id AS conversationId
      FROM tool_calls JOIN messages ON messages.id = message_id JOIN conversations ON conversations.id = conversation_id
      WHERE tool_calls.id = ? AND run_id IS NOT NULL`,
      toolCallRecordId,
    )
  }

  get(id: string): DeliveryEvidence | undefined {
    return this.#first('id = ?', id)
  }

  /** Gives what is stored for the source from now on; a picture that was missing at first may still turn up. */
  create(evidence: DeliveryEvidence, sourceId: string): DeliveryEvidence {
    const { id, botId, conversationId, rootRunId, runId, kind, createdAt } = DeliveryEvidenceSchema.parse(evidence)
    // The insert, the lookup and the possible update belong together; otherwise another write
    // could come between reading the record and changing it.
    return this.#database.transaction(() => {
      const row = { id, botId, conversationId, rootRunId, runId, kind, sourceId, payloadJson: JSON.stringify(evidence), createdAt }
      // Without a named conflict target this skips a clash on any unique key, the id as well as
      // the source. The lookup that follows tells them apart: if the source has no record, the id
      // was in use elsewhere.
      insertRow(this.#database, 'delivery_evidence', row, 'ON CONFLICT DO NOTHING')
      const stored = this.#first('root_run_id = ? AND kind = ? AND source_id = ?', rootRunId, kind, sourceId)
      if (!stored) throw new Error('evidence_id_taken')
      // Goes on only if a screenshot that is available meets a stored one that isn't. Every other
      // repeat changes nothing.
      if (evidence.kind !== 'screenshot' || !evidence.available || stored.kind !== 'screenshot' || stored.available) return stored
      // Only the flag is changed. The id and the creation time stay those of the first report,
      // whatever the new one carried.
      const found = { ...stored, available: true }
      updateRow(this.#database, 'delivery_evidence', stored.id, { payloadJson: JSON.stringify(found) })
      return found
    })
  }

  /** A topic's evidence, newest first. */
  list(scope: TopicScope, page: Page = {}): DeliveryEvidence[] {
    return readPage<EvidenceRow>(this.#database, topicPage('delivery_evidence', payloadColumn, scope, page)).map(parseEvidence)
  }

  get #database() {
    return this.#store.database
  }

  /**
   * `where` goes into the SQL as it is, so it must be fixed text from this class; values belong in
   * the placeholders.
   */
  #first(where: string, ...values: SqlValue[]): DeliveryEvidence | undefined {
    const row = this.#database.get<EvidenceRow>(`SELECT ${payloadColumn} FROM delivery_evidence WHERE ${where}`, ...values)
    return row && parseEvidence(row)
  }
}

const parseEvidence = ({ payload }: EvidenceRow): DeliveryEvidence => DeliveryEvidenceSchema.parse(parseJson(payload))
