/*
 * Stores memories under their owners and reads them back as checked objects. Reads of whole
 * memories share one select, which joins the recall figures from a second table, and one reader,
 * which drops rows that don't fit the schema. Writes that touch several tables run in a
 * transaction. Revisions and the owners' change counts are only read here.
 */
import { randomUUID } from 'node:crypto'

import type { MemoryDetails, MemoryState } from '#contract/memory/methods.ts'
import { MEMORY_HISTORY_PAGE, MEMORY_PAGE } from '#contract/memory/methods.ts'
import {
  type Memory,
  type MemoryOwner,
  type MemoryRecallMetrics,
  type MemoryRevision,
  MemoryRevisionSchema,
  MemorySchema,
} from '#contract/memory/memory.ts'

import { columns, columnsOf, insertRow, json, now, parseJson, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

const fields = [
  'id', 'scope', 'ownerId', 'botId', 'text', 'category', 'kind', 'why', 'how', 'sourceMessageId', 'createdAt', 'updatedAt', 'confirmedAt', 'expiresAt', 'archivedAt',
]
/**
 * The left join keeps a memory without recall figures; its sum is NULL then and becomes 0. With 3
 * injected and 2 used, useCount is 5.
 */
const memories = `SELECT ${columnsOf('memory', ...fields)}, sources_json AS sources, last_used_at AS lastUsedAt, coalesce(injected_count + used_count, 0) AS useCount
  FROM scoped_memories AS memory LEFT JOIN memory_recall_metrics ON memory_id = memory.id`
/**
 * Each piece begins with AND because it is appended to a condition on the owner.
 */
const inState = { active: 'AND archived_at IS NULL', archived: 'AND archived_at IS NOT NULL', all: '' } as const

export interface MemoryQuery {
  before?: string | undefined
  limit?: number | undefined
  state?: MemoryState | undefined
}

/** What is told beside a memory. */
export interface MemoryFacts {
  id: string
  edits: number
  recallMetrics?: MemoryRecallMetrics
}

/** Every memory with its owner; triggers keep their history and count each owner's changes. */
export class MemoriesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): Memory | undefined {
    return this.#read(`${memories} WHERE memory.id = ?`, id)[0]
  }

  /** Those of all these owners, newest first. */
  list(owners: readonly MemoryOwner[], { before, limit = MEMORY_PAGE, state = 'active' }: MemoryQuery = {}): Memory[] {
    // The owners travel as one JSON array, so any number of them fits the same statement, and none
    // gives an empty list. `before` is the id of a memory whose time is looked up; if it is no
    // longer stored, the comparison yields NULL and the page is empty.
    return this.#read(
      `${memories} WHERE (scope, owner_id) IN (SELECT value ->> '$.scope', value ->> '$.ownerId' FROM json_each(?1)) ${inState[state]}
        AND (?2 IS NULL OR (created_at, id) < (SELECT created_at, id FROM scoped_memories WHERE id = ?2))
      ORDER BY created_at DESC, id DESC LIMIT ?3`,
      JSON.stringify(owners),
      before ?? null,
      limit,
    )
  }

  /** One that says the same, whatever its case. */
  same({ scope, ownerId }: MemoryOwner, text: string): Memory | undefined {
    // SQLite's NOCASE folds ASCII letters only: 'Tea' matches 'tea', but 'Ä' does not match 'ä'.
    // Archived memories don't count as the same.
    return this.#read(`${memories} WHERE scope = ? AND owner_id = ? AND archived_at IS NULL AND text = ? COLLATE NOCASE LIMIT 1`, scope, ownerId, text)[0]
  }

  /** Also puts one back that was removed. */
  insert(memory: Memory): void {
    // The recall figures belong to the other table and are taken off here, so a memory that is put
    // back starts counting anew.
    const { lastUsedAt: _lastUsedAt, useCount: _useCount, sources, ...content } = memory
    // Both rows or neither: recalled() only updates, so a memory without its metrics row would
    // never be counted.
    this.#database.transaction(() => {
      insertRow(this.#database, 'scoped_memories', { ...content, sourcesJson: json(sources ?? []) })
      insertRow(this.#database, 'memory_recall_metrics', { memoryId: memory.id, measuredSince: now() })
    })
  }

  /**
   * The null defaults clear what the given memory lacks, instead of leaving the old value. Owner,
   * kind, creation time and expiry stay as they were.
   */
  replace({ id, text, category, why = null, how = null, sources = [], updatedAt, confirmedAt = null, archivedAt = null }: Memory): void {
    updateRow(this.#database, 'scoped_memories', id, { text, category, why, how, sourcesJson: json(sources), updatedAt, confirmedAt, archivedAt })
  }

  remove(id: string): void {
    this.#database.run('DELETE FROM scoped_memories WHERE id = ?', id)
  }

  /** Forgets all that the owner has, with what was proposed and what could be taken back. */
  clear(owner: MemoryOwner): void {
    this.#database.transaction(() => {
      for (const table of ['scoped_memories', 'scoped_memory_proposals']) {
        this.#database.run(`DELETE FROM ${table} WHERE scope = ? AND owner_id = ?`, owner.scope, owner.ownerId)
      }
      // Inside the transaction, so that a failure here also brings back the deleted rows.
      this.#store.memoryUndos.clearOwner(owner)
    })
  }

  /**
   * An owner without a row reads as 0.
   */
  revision({ scope, ownerId }: MemoryOwner): number {
    const sql = 'SELECT revision FROM memory_owner_revisions WHERE scope = ? AND owner_id = ?'
    return this.#database.get<{ revision: number }>(sql, scope, ownerId)?.revision ?? 0
  }

  facts(ids: readonly string[]): MemoryFacts[] {
    // An edit is a version whose direct predecessor is stored and has the same archived_at, so the
    // first version, archiving and restoring don't count. IS makes two NULLs equal. Versions 1 and
    // 2 unarchived and 3 archived give one edit. Ids without metrics keep their place, in the
    // order asked.
    const rows = this.#database.all<{ id: string; edits: number } & { [Field in keyof MemoryRecallMetrics]: MemoryRecallMetrics[Field] | null }>(
      `SELECT wanted.value AS id, ${columns('injectedCount', 'usedCount', 'measuredSince', 'lastUsedAt')},
        (SELECT count(*) FROM memory_revisions AS revision JOIN memory_revisions AS earlier
          ON earlier.memory_id = revision.memory_id AND earlier.version = revision.version - 1
          WHERE revision.memory_id = wanted.value AND revision.archived_at IS earlier.archived_at) AS edits
      FROM json_each(?) AS wanted LEFT JOIN memory_recall_metrics ON memory_id = wanted.value ORDER BY wanted.key`,
      JSON.stringify(ids),
    )
    // A null measuredSince means that there is no metrics row; the metrics are then left out, not
    // shown as zeros.
    return rows.map(({ id, edits, injectedCount, usedCount, measuredSince, lastUsedAt }) => ({
      id,
      edits,
      ...(measuredSince !== null && { recallMetrics: { injectedCount: injectedCount ?? 0, usedCount: usedCount ?? 0, measuredSince, lastUsedAt } }),
    }))
  }

  /** They were put before a Bot, or it has looked them up. */
  recalled(ids: readonly string[], how: 'injected' | 'used'): void {
    // A column name can't be a parameter, so `how` is written into the SQL and must stay one of
    // its two words. An id listed twice still counts once, as each row is updated once.
    this.#database.run(
      `UPDATE memory_recall_metrics SET ${how}_count = ${how}_count + 1, last_used_at = ? WHERE memory_id IN (SELECT value FROM json_each(?))`,
      now(),
      JSON.stringify(ids),
    )
  }

  /** The newest first. */
  history(id: string, before?: number): MemoryRevision[] {
    // `before` is itself excluded: 5 begins the page at version 4. Unlike #read, a row that
    // doesn't fit the schema throws.
    return this.#database
      .all<Row>(
        `SELECT ${columns('version', 'text', 'category', 'archivedAt', 'changedAt', 'baseline')} FROM memory_revisions
        WHERE memory_id = ?1 AND (?2 IS NULL OR version < ?2) ORDER BY version DESC LIMIT ${MEMORY_HISTORY_PAGE}`,
        id,
        before ?? null,
      )
      .map((row) => MemoryRevisionSchema.parse({ ...row, baseline: row.baseline === 1 }))
  }

  /** Where a memory came from, as far as that is still there. */
  sources({ id, sources = [], createdAt }: Memory): MemoryDetails['sources'] {
    // A memory without sources still gives one entry, under its own id.
    if (sources.length === 0) return [{ key: id, botName: '', conversationTitle: null, createdAt }]
    // The index keeps keys apart when a message is named twice, as in '0:m' and '1:m'. A null
    // title means that the message or conversation is gone, an empty one that it has no title.
    return sources.slice(0, 100).map(({ botId, messageId }, index) => {
      const message = messageId ? this.#store.messages.get(messageId) : undefined
      const topic = message && this.#store.topics.get(message.conversationId)
      return {
        key: `${index}:${messageId ?? botId}`,
        botName: this.#store.bots.get(botId)?.name ?? 'Bot',
        conversationTitle: topic ? (topic.title ?? '').trim() : null,
        createdAt: message?.createdAt ?? null,
      }
    })
  }

  /** The owners with memories, in an order that a page can go on from. */
  owners(after?: string): (MemoryOwner & { key: string })[] {
    // The key is both sorted and compared, so the last key of a page, such as 'user:user', works
    // as the next `after`.
    return this.#database.all(
      `SELECT DISTINCT scope, owner_id AS ownerId, scope || ':' || owner_id AS key FROM scoped_memories
      WHERE ?1 IS NULL OR scope || ':' || owner_id > ?1 ORDER BY key LIMIT ${MEMORY_PAGE}`,
      after ?? null,
    )
  }

  /** The folder that a project's memories are about. */
  projectPath(id: string): string | undefined {
    return this.#database.get<{ path: string }>('SELECT path FROM memory_projects WHERE id = ?', id)?.path
  }

  projectId(path: string): string | undefined {
    return this.#database.get<{ id: string }>('SELECT id FROM memory_projects WHERE path = ?', path)?.id
  }

  /** For the first thing that is remembered of a folder. */
  addProject(path: string): string {
    // On a conflict the new id is not stored, so the id that counts is read back by path.
    insertRow(this.#database, 'memory_projects', { id: randomUUID(), path, createdAt: now() }, 'ON CONFLICT DO NOTHING')
    const id = this.projectId(path)
    if (id === undefined) throw new Error('memory_project_not_stored')
    return id
  }

  get #database() {
    return this.#store.database
  }

  /** One that can't be read hides no other. */
  #read(sql: string, ...values: (string | number | null)[]): Memory[] {
    // Dropped rows are not made up for, so a page can be shorter than its limit though older
    // memories follow.
    return this.#database.all<Row>(sql, ...values).flatMap((row) => {
      const memory = MemorySchema.safeParse({ ...row, sources: parseJson(row.sources) }).data
      if (!memory) this.#store.passedOver('scoped_memories')
      return memory ?? []
    })
  }
}
