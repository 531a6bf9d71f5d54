import { type ConnectionUse, ConnectionUseSchema } from '#contract/connectors/activity.ts'

import type { Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

interface UsePage {
  /** The time and the id of the last one of the page before. */
  readonly before?: readonly [at: string, id: string] | undefined
  readonly limit: number
}

/**
 * Who used a connection: calls from the activity log, and from the drafts those that came to no call. What was sent stands
 * in the log.
 */
const uses = `
  SELECT id, at, bot_id AS botId, group_id AS groupId, run_id AS runId, detail ->> '$.toolName' AS tool,
    iif(detail ->> '$.effectClass' = 'external', 'write', 'read') AS kind,
    iif(detail ->> '$.reasonCode' IS NULL, 'done', 'failed') AS outcome, detail ->> '$.reasonCode' AS reasonCode
  FROM audit_log WHERE kind = 'connector.called' AND json_extract(detail, '$.connectorId') = ?1
  UNION ALL SELECT approvals.id, approvals.created_at, approvals.bot_id, runs.group_id, approvals.run_id, substr(request ->> '$.draft.tool', 1, 200), 'write',
    CASE send_drafts.status WHEN 'pending' THEN 'pending' WHEN 'sending' THEN 'running' WHEN 'discarded' THEN 'denied' ELSE 'failed' END,
    iif(send_drafts.status = 'expired', 'draft_expired', NULL)
  FROM send_drafts JOIN approvals ON approvals.id = approval_id LEFT JOIN runs ON runs.id = approvals.run_id
  WHERE connector_id = ?1 AND send_drafts.status IN ('pending', 'sending', 'discarded', 'expired')`

/** What Bots did with the person's connections, newest first. */
export class ConnectionUsesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  list(connectorId: string, { before: [at, id] = [FAR, ''], limit }: UsePage): ConnectionUse[] {
    const sql = `SELECT uses.*, bots.name AS botName, groups.name AS groupName FROM (${uses}) AS uses
      LEFT JOIN bots ON bots.id = botId LEFT JOIN groups ON groups.id = groupId WHERE (at, uses.id) < (?2, ?3) ORDER BY at DESC, uses.id DESC LIMIT ?4`
    return this.#store.database.all<Row>(sql, connectorId, at, id, limit).flatMap((row) => ConnectionUseSchema.safeParse(row).data ?? [])
  }

  /** When something last reached the server. */
  lastAt(connectorId: string): string | null {
    const sql = `SELECT max(at) AS at FROM audit_log WHERE kind = 'connector.called' AND json_extract(detail, '$.connectorId') = ?`
    return this.#store.database.get<{ at: string | null }>(sql, connectorId)?.at ?? null
  }
}

/** Later than every time that is stored. */
const FAR = '9999'
