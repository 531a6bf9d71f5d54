/*
 * Keeps the folders registered for each Bot in `working_folders` and tells which of them are
 * shown, in what order, and how many topics still work in them. No row is deleted here: forgetting
 * stamps `forgotten_at`, and registering the same path again clears it. Session folders share the
 * table but have their own limit, and they stay out of the lists unless `list` is given their id.
 * `register` does its steps in one transaction and reads its result back through `list`, so both
 * give folders that passed the same schema.
 */
import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'

import { MAX_WORKING_FOLDERS, type WorkingFolder, WorkingFolderSchema } from '#contract/topics/folders.ts'
import type { UsedFolder } from '#contract/topics/workplaceMethods.ts'

import { refuse } from '../base/errors.ts'
import { columns, defined, insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** Those of editors' sessions are kept for the topics that they belong to, and never shown as the person's. */
export type Association = 'user' | 'monitor' | 'session'

/**
 * Per Bot, and counted apart from `MAX_WORKING_FOLDERS`, so sessions never use up the room for the
 * person's folders.
 */
const MAX_SESSION_FOLDERS = 200
const shown = "forgotten_at IS NULL AND association <> 'session'"

/** Topics that work in the folder `working_folders.id`. */
const usingTopics = `FROM conversations AS topic WHERE topic.bot_id = working_folders.bot_id AND topic.archived_at IS NULL AND (
  topic.workplace_folder_id = working_folders.id
  OR EXISTS (SELECT 1 FROM topic_folders WHERE conversation_id = topic.id AND folder_id = working_folders.id))`

/** The folders that are registered for Bots. */
export class WorkingFoldersRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** First these others in their order, then those that the person knows of, the latest used first. */
  list(botId: string, others: readonly string[] = []): WorkingFolder[] {
    // In `json_each` the key is the position in the array, so for others `['b', 'a']` b sorts at
    // 0, a at 1, and the rest at `MAX_WORKING_FOLDERS`, behind them. Named ids come through even
    // when forgotten or of a session, but only if they are this Bot's. The limit covers both kinds
    // together, so named folders push out those used longest ago.
    return this.#database.all<Row>(
      `SELECT ${columns('id', 'path', 'displayPath', 'location', 'association', 'commandReadBlocked', 'lastUsedAt')} FROM working_folders
      WHERE bot_id = ?1 AND (${shown} OR id IN (SELECT value FROM json_each(?2)))
      ORDER BY coalesce((SELECT key FROM json_each(?2) WHERE value = working_folders.id), ${MAX_WORKING_FOLDERS}), coalesce(last_used_at, created_at) DESC, rowid DESC LIMIT ${MAX_WORKING_FOLDERS}`,
      botId,
      JSON.stringify(others),
    ).map(parseFolder)
  }

  /** A folder on this computer, by its real path. One that is there already is shown again. */
  register(botId: string, path: string, association: Association): WorkingFolder {
    return this.#database.transaction(() => {
      // SQLite gives 0 or 1 for `association = 'session'`, so the flag is compared as a number.
      // The same path can therefore have one session row and one other row for a Bot.
      const isSession = Number(association === 'session')
      const known = this.#database.get<{ id: string }>(
        "SELECT id FROM working_folders WHERE bot_id = ? AND path = ? AND location = 'local' AND (association = 'session') = ?", botId, path, isSession,
      )
      const id = known?.id ?? randomUUID()
      // Only 'monitor' gives way to the new association: a folder that the person registered stays
      // 'user' when a monitor registers it again, while a monitor's becomes 'user' once the person
      // does.
      if (known) this.#database.run("UPDATE working_folders SET forgotten_at = NULL, association = iif(association = 'monitor', ?, association) WHERE id = ?", association, id)
      else {
        // Has to come before the insert, because it counts the rows that are already there.
        this.#requireRoom(botId, isSession)
        insertRow(this.#database, 'working_folders', { id, botId, path, association, createdAt: now() })
      }
      // Naming the id puts the folder first, so the limit can't cut it off, and lets in a session
      // folder that the list would otherwise leave out.
      const folder = this.list(botId, [id]).find((each) => each.id === id)
      return folder ?? refuse('Unknown working folder')
    })
  }

  /** Takes it out of the person's list; gives how many topics go on with it. */
  forget(botId: string, id: string): number {
    // The count is a subquery of the folder's own row: an unknown id or another Bot's folder gives
    // no row at all, whereas a folder without topics gives a row with 0.
    const inUse = this.#database.get<{ count: number }>(`SELECT (SELECT count(*) ${usingTopics}) AS count FROM working_folders WHERE id = ? AND bot_id = ?`, id, botId)
    if (!inUse) refuse('Unknown working folder')
    // The row stays, so topics that refer to it by id keep their folder and `register` can find it
    // again.
    this.#database.run('UPDATE working_folders SET forgotten_at = ? WHERE id = ?', now(), id)
    return inUse.count
  }

  /** Every folder of this computer that Bots and groups were ever given: what lies there may be theirs. */
  paths(): string[] {
    // UNION drops paths that occur twice. Forgotten folders and those of sessions are included on
    // purpose of the rule above, so don't add the `shown` condition here.
    const sql = "SELECT path FROM working_folders WHERE location = 'local' UNION SELECT path FROM group_folders WHERE location = 'local'"
    return this.#database.all<{ path: string }>(sql).map(({ path }) => path)
  }

  used(botId: string): UsedFolder[] {
    // The three topics updated last are picked in an inner query, because a limit beside the
    // aggregate would apply to its single result row and not to the topics.
    const rows = this.#database.all<{ id: string; path: string; displayPath: string | null; association: 'user' | 'monitor'; lastUsedAt: string | null; topics: string; topicCount: number }>(
      `SELECT ${columns('id', 'path', 'displayPath', 'association', 'lastUsedAt')}, (SELECT count(*) ${usingTopics}) AS topicCount,
        (SELECT json_group_array(json_object('id', id, 'title', title)) FROM (SELECT topic.id, topic.title ${usingTopics} ORDER BY topic.updated_at DESC LIMIT 3)) AS topics
      FROM working_folders WHERE bot_id = ? AND ${shown} ORDER BY coalesce(last_used_at, created_at) DESC, rowid DESC LIMIT ${MAX_WORKING_FOLDERS}`,
      botId,
    )
    return rows.map(({ displayPath, topics, ...row }) => ({ ...row, name: nameOf(displayPath ?? row.path), topics: JSON.parse(topics), routineCount: 0 }))
  }

  /**
   * Forgotten folders don't count, so forgetting one makes room. With 200 session folders the next
   * session folder is refused, while one of the person's is still measured against its own limit.
   */
  #requireRoom(botId: string, isSession: number): void {
    const row = this.#database.get<{ count: number }>(
      "SELECT count(*) AS count FROM working_folders WHERE bot_id = ? AND forgotten_at IS NULL AND (association = 'session') = ?", botId, isSession,
    )
    const count = row?.count ?? 0
    if (isSession && count >= MAX_SESSION_FOLDERS) refuse('Too many session working folders')
    if (!isSession && count >= MAX_WORKING_FOLDERS) refuse('Too many working folders')
  }

  get #database() {
    return this.#store.database
  }
}

/**
 * Turns what goes without saying into absent fields: a 'local' location, a 'session' association,
 * and a `commandReadBlocked` other than 1 all become undefined before the schema sees them.
 */
function parseFolder({ association, commandReadBlocked, displayPath, lastUsedAt, location, ...row }: Row): WorkingFolder {
  return WorkingFolderSchema.parse(defined({
    ...row,
    name: nameOf(String(displayPath ?? row.path)),
    displayPath: displayPath ?? undefined,
    lastUsedAt: lastUsedAt ?? undefined,
    location: location === 'local' ? undefined : location,
    association: association === 'session' ? undefined : association,
    commandReadBlocked: commandReadBlocked === 1 || undefined,
  }))
}

/**
 * The base name of `/` is empty, so the root is named by its path.
 */
const nameOf = (path: string): string => basename(path) || path
