/*
 * Works off the clean-up of an import, one bounded step for each call of `run`. Progress lives in
 * the rows themselves: what a step has deleted or released no longer matches the next query, so an
 * interrupted clean-up can simply go on. The caller repeats `import` steps until one reports
 * `finish`. The `sessions` steps must come before those, since the topics and runs that name the
 * files go away with them.
 */
import { maxStepRows, workThrough } from '../base/boundedStep.ts'
import { type Database, sqliteCode } from '../base/database.ts'
import { passOnAttachments } from '../messages/passOnAttachments.ts'
import { ChatSearchIndex } from '../search/chatSearchIndex.ts'
import type { CleanupResult, CleanupStep } from './cleanupStep.ts'

const SQLITE_BUSY = 5

/** Removes an undone or discarded import in short steps. Its rows are hidden already; these steps free their place. */
export class ImportReclamation {
  readonly #database: Database
  readonly #searchIndex: ChatSearchIndex

  constructor(database: Database) {
    this.#database = database
    this.#searchIndex = new ChatSearchIndex(database)
  }

  /**
   * Errors of a step don't leave this method: a lock held by another connection becomes 'busy',
   * which invites the same step again, and others become 'failed'.
   */
  run(step: CleanupStep): CleanupResult {
    try {
      switch (step.kind) {
        case 'import':
          // Deletions and counters share one transaction, so the totals of the job match the rows
          // that are gone.
          return { kind: 'import', finish: this.#database.transaction(() => this.#deleteNext(step.id)) }
        case 'search':
          this.#database.transaction(() => this.#searchIndex.rebuildBatch())
          return { kind: 'search' }
        case 'sessions':
          return this.#sessions(step.id, step.after)
        case 'clearSessions':
          this.#clearSessions(step.ids)
          return { kind: 'clearSessions' }
      }
    } catch (error) {
      return { kind: sqliteCode(error) === SQLITE_BUSY ? 'busy' : 'failed' }
    }
  }

  /** Whether nothing was left to delete. */
  #deleteNext(importId: string): boolean {
    // Guards rows of an import that isn't being cleaned up; the error reaches the caller as
    // 'failed'.
    if (!this.#database.get('SELECT 1 FROM import_jobs WHERE id = ? AND cleanup_phase IS NOT NULL', importId)) {
      throw new Error('import_cleanup_missing')
    }
    // As long as the search index isn't ready, the step ends unfinished before it touches messages
    // or topics.
    if (!this.#searchIndex.prepareImportCleanup(importId)) return false

    const messages = workThrough(this.#next('messages', importId), ({ row, id }) => {
      // Comes before the delete, while the message still has its row, so that attachments shown by
      // other messages can outlive it.
      passOnAttachments(this.#database, id)
      this.#database.run('DELETE FROM messages WHERE rowid = ?', row)
    })
    // Topics wait for a step that finds no messages left. A message that still has its topic then
    // must be the person's own, which is what the check below relies on.
    if (messages > 0) return this.#count(importId, messages, 0)

    let removedTopics = 0
    const topics = workThrough(this.#next('conversations', importId), ({ row }) => {
      // A topic in which the person went on talking is theirs now.
      const kept = this.#database.run(
        `UPDATE conversations SET import_id = NULL
        WHERE rowid = ? AND EXISTS (SELECT 1 FROM messages WHERE conversation_id = conversations.id)`,
        row,
      )
      // `topics` counts the rows handled, `removedTopics` just those deleted: with three topics,
      // one of them continued, 3 and 2. A batch of kept topics alone is thus not mistaken for the
      // end.
      if (!kept) removedTopics += this.#database.run('DELETE FROM conversations WHERE rowid = ?', row)
    })
    return topics === 0 || this.#count(importId, 0, removedTopics)
  }

  /**
   * Has no cursor, so each row handled must stop matching, by deletion or by losing its
   * `import_id`; otherwise the same rows would come back forever.
   */
  #next(table: 'messages' | 'conversations', importId: string): { row: number; id: string }[] {
    return this.#database.all(`SELECT rowid AS row, id FROM ${table} WHERE import_id = ? ORDER BY rowid LIMIT ?`, importId, maxStepRows)
  }

  /**
   * Returns false so that callers can pass it on as "not finished".
   */
  #count(importId: string, messages: number, topics: number): false {
    this.#database.run(
      'UPDATE import_jobs SET removed_messages = removed_messages + ?, removed_topics = removed_topics + ? WHERE id = ?',
      messages,
      topics,
      importId,
    )
    return false
  }

  #sessions(importId: string, after: number): CleanupResult {
    return this.#database.readTransaction(() => {
      const topics = this.#database.all<{ row: number; id: string }>(
        'SELECT rowid AS row, id FROM conversations WHERE import_id = ? AND rowid > ? ORDER BY rowid LIMIT ?',
        importId,
        after,
        maxStepRows,
      )
      const ids = topics.map(({ id }) => id)
      // UNION drops duplicates, so a file named by both a topic and its run comes once for that
      // Bot. Topics without a Bot yield no files, yet their ids stay in the page.
      const files = this.#database.all<{ file: string; botId: string }>(
        `WITH topic AS MATERIALIZED (
          SELECT id, bot_id, vesk_session_file FROM conversations WHERE id IN (SELECT value FROM json_each(?)) AND bot_id IS NOT NULL
        ), files (file, bot_id) AS (
          SELECT vesk_session_file, bot_id FROM topic
          UNION SELECT session_file, topic.bot_id FROM topic JOIN runs ON runs.conversation_id = topic.id
          UNION SELECT session.vesk_session_file, topic.bot_id FROM topic JOIN bot_sessions AS session ON session.conversation_id = topic.id
          UNION SELECT session_file, topic.bot_id FROM topic
            JOIN messages ON messages.conversation_id = topic.id
            JOIN conversation_retry_boundaries ON message_id = messages.id
        )
        SELECT file, bot_id AS botId FROM files WHERE file IS NOT NULL`,
        JSON.stringify(ids),
      )
      // The cursor follows the topics, not the files. The walk ends with an empty page, one call
      // after the last topic.
      return { kind: 'sessions', ids, files, ...cursor(topics.at(-1)?.row) }
    })
  }

  #clearSessions(topicIds: readonly string[]): void {
    if (topicIds.length === 0) return
    const ids = JSON.stringify(topicIds)
    const topics = 'SELECT value FROM json_each(?)'
    // All references go together, so a failure can't leave some of them cleared.
    this.#database.transaction(() => {
      this.#database.run(`UPDATE conversations SET vesk_session_file = NULL WHERE id IN (${topics})`, ids)
      this.#database.run(`DELETE FROM bot_sessions WHERE conversation_id IN (${topics})`, ids)
      this.#database.run(`UPDATE runs SET session_file = NULL WHERE conversation_id IN (${topics})`, ids)
      // There are few retries and many messages.
      this.#database.run(
        `DELETE FROM conversation_retry_boundaries
        WHERE (SELECT conversation_id FROM messages WHERE id = message_id) IN (${topics})`,
        ids,
      )
    })
  }
}

/**
 * Compares with null instead of testing for truth, so a row number 0 would still give a cursor.
 */
const cursor = (row: number | null | undefined): { cursor?: number } => (row == null ? {} : { cursor: row })
