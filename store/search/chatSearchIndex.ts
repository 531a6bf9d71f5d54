import type { Database } from '../base/database.ts'
import { maxStepRows, workThrough } from '../base/boundedStep.ts'

/**
 * A smaller import leaves the index entry by entry, and so does one that is less than what stays. For any other the index is
 * emptied and filled again.
 */
const MIN_BULK_CLEANUP_MESSAGES = 512

/**
 * How many characters a replay step adds, in one statement since that is several times faster than one for each text, and
 * how many pages it merges after that. Left to itself, the index would merge rarely but for longer than a writer may wait.
 */
const REPLAY_LENGTH = 8_000
const MERGED_PAGES = 100
const DEFAULT_AUTOMERGE = 4

/** What a clear step deletes, the first that still finds something. Rows up to 10 hold what the index keeps of itself. */
const clearStatements = [
  'DELETE FROM chat_search_fts_data WHERE id IN (SELECT id FROM chat_search_fts_data WHERE id > 10 ORDER BY id LIMIT 64)',
  `DELETE FROM chat_search_fts_idx WHERE (segid, term) IN (
    SELECT segid, term FROM chat_search_fts_idx ORDER BY segid, term LIMIT 128)`,
  'DELETE FROM chat_search_fts_docsize WHERE id IN (SELECT id FROM chat_search_fts_docsize ORDER BY id LIMIT 256)',
]

export interface IndexStep {
  done: boolean
  scanned: number
}

interface Rebuild {
  phase: 'clearing' | 'deleting' | 'replaying'
  after: number
  through: number
}

/**
 * Keeps the full-text index complete in short steps. The schema's triggers follow every message; what is here fills in
 * what they had to leave out. All state is in the database, so the brain and the import clean-up take turns with it.
 */
export class ChatSearchIndex {
  readonly #database: Database
  /** How far the present pass over undecided texts has come, so that texts which stay undecided don't hold up others. */
  #drainedThrough = ''
  /** Imports that leave the index entry by entry. */
  readonly #minor = new Set<string>()

  constructor(database: Database) {
    this.#database = database
  }

  /** Indexes older messages, then those whose text could not be redacted when they were written. */
  backfillBatch(signal: AbortSignal): IndexStep {
    signal.throwIfAborted()
    return this.#database.transaction(() => {
      const range = this.#database.get<{ after: string; through: string }>(
        'SELECT after_id AS after, through_id AS through FROM chat_search_backfill',
      )
      if (!range) return this.drainPending(signal)
      const messages = this.#ids('SELECT id FROM messages WHERE id > ? AND id <= ? ORDER BY id LIMIT ?', range.after, range.through)
      const scanned = workThrough(messages, (id) => {
        signal.throwIfAborted()
        this.#database.run(
          `INSERT OR IGNORE INTO chat_search_documents (id, message_id, scope, body, created_at)
          SELECT document_id, id, scope, veskbot_chat_search_redact(content), created_at FROM chat_search_source
          WHERE id = ?1 AND NOT EXISTS (SELECT 1 FROM chat_search_documents WHERE message_id = ?1)`,
          id,
        )
      })
      if (scanned < maxStepRows && scanned === messages.length) this.#database.run('DELETE FROM chat_search_backfill')
      else this.#database.run('UPDATE chat_search_backfill SET after_id = ?', messages[scanned - 1] ?? range.after)
      return { done: false, scanned }
    })
  }

  /** Each pass goes on behind the texts that stay undecided, and ends; the next one tries them again. */
  drainPending(signal: AbortSignal): IndexStep {
    const messages = this.#ids(
      'SELECT message_id AS id FROM chat_search_documents WHERE body IS NULL AND message_id > ? ORDER BY message_id LIMIT ?',
      this.#drainedThrough,
    )
    const scanned = workThrough(messages, (id) => {
      signal.throwIfAborted()
      this.#database.run(
        `UPDATE chat_search_documents
        SET body = (SELECT veskbot_chat_search_redact(content) FROM chat_search_source WHERE id = message_id)
        WHERE message_id = ? AND body IS NULL`,
        id,
      )
    })
    const done = scanned < maxStepRows && scanned === messages.length
    this.#drainedThrough = done ? '' : (messages[scanned - 1] ?? '')
    return { done, scanned }
  }

  /** Whether the import's next messages may be deleted now; otherwise one step of the index's own work was done. */
  prepareImportCleanup(importId: string): boolean {
    const rebuild = this.#rebuild()
    if (rebuild?.phase === 'clearing') this.#clear()
    else if (rebuild?.phase === 'deleting' || this.#isPruned(importId)) return true
    else if (rebuild) this.#replay(rebuild)
    else if (this.#isMinor(importId)) return true
    else this.startRebuild()
    return false
  }

  /**
   * Makes the index an empty one, whose old content is then deleted in steps: an index that lacks a part of its content
   * would count as damage to the database. Inside the caller's write transaction.
   */
  startRebuild(): void {
    this.#database.run("INSERT INTO chat_search_rebuild (id, phase) VALUES (1, 'clearing')")
    this.#database.withWritableShadowTables(() =>
      this.#database.run('REPLACE INTO chat_search_fts_data SELECT id, block FROM chat_search_fts_empty'),
    )
  }

  /** One step of a rebuild, if one runs; inside the caller's write transaction. */
  rebuildBatch(): void {
    const rebuild = this.#rebuild()
    if (rebuild?.phase === 'clearing') this.#clear()
    else if (rebuild?.phase === 'deleting') this.#startReplay()
    else if (rebuild) this.#replay(rebuild)
  }

  /** Whether texts are missing in the index. */
  pending(): boolean {
    const row = this.#database.get(
      `SELECT 1 WHERE EXISTS (SELECT 1 FROM chat_search_documents WHERE body IS NULL)
        OR EXISTS (SELECT 1 FROM chat_search_backfill) OR EXISTS (SELECT 1 FROM chat_search_rebuild)`,
    )
    return row !== undefined
  }

  rebuilding(): boolean {
    return this.#rebuild() !== undefined
  }

  #rebuild(): Rebuild | undefined {
    return this.#database.get<Rebuild>(
      'SELECT phase, coalesce(after_id, 0) AS after, coalesce(through_id, 0) AS through FROM chat_search_rebuild',
    )
  }

  #isPruned(importId: string): boolean {
    return this.#database.get('SELECT 1 FROM chat_search_pruned_imports WHERE import_id = ?', importId) !== undefined
  }

  /** Row numbers tell about how many messages there are, without counting them. */
  #isMinor(importId: string): boolean {
    if (this.#minor.has(importId)) return true
    const isMajor = this.#database.get(
      'SELECT 1 FROM messages WHERE import_id = ? LIMIT 1 OFFSET max(?, (SELECT max(rowid) FROM messages) / 2)',
      importId,
      MIN_BULK_CLEANUP_MESSAGES - 1,
    )
    if (!isMajor) this.#minor.add(importId)
    return !isMajor
  }

  #clear(): void {
    const cleared = this.#database.withWritableShadowTables(() => clearStatements.some((sql) => this.#database.run(sql) > 0))
    if (cleared) return
    this.#database.run("INSERT INTO chat_search_fts (chat_search_fts) VALUES ('delete-all')")
    this.#database.run("UPDATE chat_search_rebuild SET phase = 'deleting'")
  }

  /** What is being removed now is left out of the new index, and needs no work there when its messages go. */
  #startReplay(): void {
    this.#database.run(
      'INSERT OR IGNORE INTO chat_search_pruned_imports SELECT id FROM import_jobs WHERE cleanup_phase IS NOT NULL',
    )
    this.#database.run(
      `UPDATE chat_search_rebuild
      SET phase = 'replaying', after_id = 0, through_id = (SELECT coalesce(max(id), 0) FROM chat_search_documents)`,
    )
    this.#command('automerge', 0)
  }

  #replay({ after, through }: Rebuild): void {
    const documents = this.#database.all<{ id: number; length: number | null; missing: number }>(
      `SELECT document.id, length(body) AS length, body <> '' AND NOT EXISTS (SELECT 1 FROM chat_search_fts_docsize WHERE id = document.id)
        AND NOT EXISTS (SELECT 1 FROM import_jobs WHERE id = messages.import_id AND cleanup_phase IS NOT NULL) AS missing
      FROM chat_search_documents AS document JOIN messages ON messages.id = message_id
      WHERE document.id > ? AND document.id <= ? ORDER BY document.id LIMIT ?`,
      after,
      through,
      maxStepRows,
    )
    let length = 0
    const full = documents.findIndex((document) => (length += document.length ?? 0) > REPLAY_LENGTH)
    const taken = full === -1 ? documents : documents.slice(0, full + 1)
    this.#database.run(
      `INSERT INTO chat_search_fts (rowid, scope, body)
      SELECT id, scope, body || '  ' FROM chat_search_documents WHERE id IN (SELECT value FROM json_each(?)) ORDER BY id`,
      JSON.stringify(taken.filter(({ missing }) => missing).map(({ id }) => id)),
    )
    this.#command('merge', MERGED_PAGES)
    if (taken.length < maxStepRows && taken.length === documents.length) {
      this.#command('automerge', DEFAULT_AUTOMERGE)
      this.#database.run('DELETE FROM chat_search_rebuild')
    } else this.#database.run('UPDATE chat_search_rebuild SET after_id = ?', taken.at(-1)?.id ?? after)
  }

  /** The value stands in the text, since the index takes whole numbers only and a parameter is none to it. */
  #command(name: 'automerge' | 'merge', value: number): void {
    this.#database.run(`INSERT INTO chat_search_fts (chat_search_fts, rank) VALUES ('${name}', ${value})`)
  }

  #ids(sql: string, ...range: string[]): string[] {
    return this.#database.all<{ id: string }>(sql, ...range, maxStepRows).map(({ id }) => id)
  }
}
