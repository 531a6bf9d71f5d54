import { randomUUID } from 'node:crypto'

import type * as z from 'zod'

import { type AuditEntry, AuditEntrySchema } from '#contract/audit/entry.ts'
import {
  type ActivityCountQuery,
  type AuditCountBucket,
  AuditCountBucketSchema,
  type AuditQuery,
} from '#contract/audit/methods.ts'

import { maxStepRows } from '../base/boundedStep.ts'
import { defaultPageLimit, type Filter, readPage } from '../base/page.ts'
import { columns, insertRow, now, parseJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

type EntryInput = z.input<typeof AuditEntrySchema>
export type NewAuditEntry = Pick<EntryInput, 'botId' | 'kind'> & Partial<Omit<EntryInput, 'id'>>

const retentionMs = 90 * 86_400_000
const entryColumns = columns('id', 'at', 'botId', 'kind', 'summary', 'detail', 'runId')

/**
 * What Bots did and what was decided about them, for 90 days. Entries hold facts and never content, and outlive the Bots,
 * topics and runs that they name.
 */
export class AuditRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** An entry belongs to the group that its detail names, or else to that of its run. */
  append(entry: NewAuditEntry): AuditEntry {
    const record = AuditEntrySchema.parse({
      at: now(),
      summary: '',
      detail: {},
      runId: null,
      ...entry,
      id: randomUUID(),
    })
    const { detail, runId } = record
    const groupId =
      detail.groupId ??
      this.#database.get<{ id: string | null }>('SELECT group_id AS id FROM runs WHERE id = ?', runId)?.id
    insertRow(this.#database, 'audit_log', { ...record, detail: JSON.stringify(detail), groupId })
    return record
  }

  /** An entry that can't be read any more is left out, and the next one takes its place. */
  list({ botId, groupId, kind, before, limit = defaultPageLimit }: AuditQuery = {}): AuditEntry[] {
    const filters: Filter[] = []
    if (botId !== undefined) filters.push(['bot_id', botId])
    if (groupId !== undefined) filters.push(['group_id', groupId])
    if (kind !== undefined) filters.push(['kind', kind])
    const query = { table: 'audit_log', columns: entryColumns, timeColumn: 'at', filters }
    const entries: AuditEntry[] = []
    let cursor = before
    let rows: (Row & { id: string })[]
    do {
      rows = readPage(this.#database, { ...query, page: { before: cursor, limit } })
      entries.push(...rows.flatMap((row) => readEntry(row) ?? []))
      cursor = rows.at(-1)?.id
    } while (rows.length === limit && entries.length < limit)
    return entries.slice(0, limit)
  }

  /** How many things happened since a time, by what the activity log can filter. */
  counts({ botId, groupId, from = new Date(0).toISOString() }: ActivityCountQuery = {}): AuditCountBucket[] {
    const inScope = '(?1 IS NULL OR bot_id = ?1) AND (?2 IS NULL OR group_id = ?2)'
    // Of the day that `from` falls on only a part counts, so its entries are read; the days after it have their sums.
    const rows = this.#database.all<Row>(
      `SELECT 'audit' AS source, kind, nullif(category, '') AS category, internal, sum(count) AS count FROM (
        SELECT kind, category, internal, count FROM audit_log_days WHERE day > substr(?3, 1, 10) AND count > 0 AND ${inScope}
        UNION ALL SELECT kind, coalesce(category, ''), internal, 1 FROM audit_log
          WHERE at >= ?3 AND at < date(?3, '+1 day') AND ${inScope}
      ) GROUP BY kind, category, internal
      UNION ALL SELECT 'background', NULL, NULL, 0, count(*) FROM background_commands
        WHERE coalesce(ended_at, started_at) >= ?3 AND ${inScope} HAVING count(*) > 0`,
      botId ?? null,
      groupId ?? null,
      from,
    )
    return rows.flatMap((row) => AuditCountBucketSchema.safeParse({ ...row, internal: row.internal === 1 }).data ?? [])
  }

  /** Forgets entries that are too old, as many as a short step may, and tells how many they were. */
  prune(at = Date.now()): number {
    const cutoff = new Date(at - retentionMs).toISOString()
    return this.#database.transaction(() => {
      this.#database.run('DELETE FROM audit_log_days WHERE day <= ? AND count = 0', cutoff.slice(0, 10))
      const oldest = `SELECT id FROM audit_log WHERE at < ? ORDER BY at, id LIMIT ${maxStepRows}`
      return this.#database.run(`DELETE FROM audit_log WHERE id IN (${oldest})`, cutoff)
    })
  }

  get #database() {
    return this.#store.database
  }
}

const readEntry = ({ detail, ...row }: Row): AuditEntry | undefined =>
  AuditEntrySchema.safeParse({ ...row, detail: parseJson(detail) }).data
