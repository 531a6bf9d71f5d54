/*
 * Keeps the folders a direct topic works with: a main folder on the conversation row, and ordered
 * read-only and writable lists in `topic_folders`, where a row in `topic_writable_folders` marks
 * the writable ones. `selection` reads them back, `set` replaces them in one transaction, and
 * `initial` derives a start for a new topic from an earlier one. The two insert methods check
 * nothing and remove nothing, so `set` validates the ids and clears the old rows before it calls
 * them.
 */
import { isDeepStrictEqual } from 'node:util'

import {
  type FolderSelection,
  FolderSelectionSchema,
  MAX_READONLY_FOLDERS,
  MAX_WRITABLE_FOLDERS,
} from '#contract/topics/folders.ts'

import { refuse } from '../base/errors.ts'
import { insertRow, now } from '../base/rows.ts'
import type { Store } from '../store.ts'

export const homeSelection: FolderSelection = { primary: 'home', readonly: [] }

/** Read-only folders have the positions below it, in the order of the selection, writable ones those from it on. */
const firstWritablePosition = MAX_READONLY_FOLDERS

/** The working folders of direct topics. */
export class TopicFoldersRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  selection(topicId: string): FolderSelection {
    const topic = this.#database.get<{ primaryId: string | null }>(
      'SELECT workplace_folder_id AS primaryId FROM conversations WHERE id = ?',
      topicId,
    )
    if (!topic) refuse('Unknown topic')
    // Home can be stored as null or as the word itself, since `set` writes `primary` as it is;
    // both read the same here.
    const primary = topic.primaryId ?? 'home'
    const rows = this.#database.all<{ id: string; writable: number }>(
      `SELECT folder_id AS id, EXISTS (
        SELECT 1 FROM topic_writable_folders AS marker
        WHERE marker.conversation_id = topic_folders.conversation_id AND marker.folder_id = topic_folders.folder_id
      ) AS writable
      FROM topic_folders WHERE conversation_id = ? ORDER BY position, folder_id`,
      topicId,
    )
    // EXISTS gives 1 or 0, which is why the lists are picked by number. Filtering keeps the order
    // by position.
    const ids = (writable: number): string[] => rows.filter((row) => row.writable === writable).map(({ id }) => id)
    const writable = ids(1).slice(0, MAX_WRITABLE_FOLDERS)
    // The main folder is not repeated among the read-only ones, and `writable` is absent rather
    // than empty when there are none, so readers need a default for it.
    return {
      primary,
      readonly: ids(0).slice(0, MAX_READONLY_FOLDERS).filter((id) => id !== primary),
      ...(writable.length > 0 && { writable }),
    }
  }

  /**
   * What a new topic starts with: the folders of the Bot's current or latest topic that the person chose them for. A main
   * folder that is no longer the Bot's gives way to home.
   */
  initial(botId: string, exceptTopicId?: string): FolderSelection {
    const sessionFolders = "SELECT id FROM working_folders WHERE bot_id = ?1 AND association = 'session'"
    // `id IS NOT ?2` holds for every topic when no exception is given, where `<>` would yield null
    // and match none. The null test on the main folder is needed for the same reason. One session
    // folder, as main folder or in the lists, rules a topic out.
    const chosenTopics = `SELECT id FROM conversations
      WHERE bot_id = ?1 AND kind = 'dm' AND archived_at IS NULL AND internal_task_id IS NULL AND import_id IS NULL
        AND routine_id IS NULL AND acp_session = 0 AND id IS NOT ?2
        AND (workplace_folder_id IS NULL OR workplace_folder_id NOT IN (${sessionFolders}))
        AND NOT EXISTS (SELECT 1 FROM topic_folders WHERE conversation_id = conversations.id AND folder_id IN (${sessionFolders}))`
    const except = exceptTopicId ?? null
    const currentId = this.#store.topics.currentId(botId) ?? null
    // The current topic wins if it meets the conditions. With no current topic `id = NULL` matches
    // nothing, and the latest suitable one is taken.
    const previous =
      this.#database.get<{ id: string }>(`${chosenTopics} AND id = ?3`, botId, except, currentId) ??
      this.#database.get<{ id: string }>(`${chosenTopics} ORDER BY updated_at DESC, id DESC LIMIT 1`, botId, except)
    if (previous) {
      const selection = this.selection(previous.id)
      // When the main folder falls back to home, the other folders of the selection are kept.
      return this.#isKnown(botId, selection.primary) ? selection : { ...selection, primary: 'home' }
    }
    // Reached only when no topic qualifies; the Bot's own current folder then becomes the main
    // one, with no others.
    const former = this.#database.get<{ id: string }>(
      `SELECT current_folder_id AS id FROM bot_workplace
      WHERE bot_id = ?1 AND current_folder_id IS NOT NULL AND current_folder_id NOT IN (${sessionFolders})`,
      botId,
    )
    return former && this.#isKnown(botId, former.id) ? { primary: former.id, readonly: [] } : homeSelection
  }

  /** The ids of the selection, all of them the Bot's registered folders. */
  validate(botId: string, selection: FolderSelection): string[] {
    const { primary, readonly, writable = [] } = FolderSelectionSchema.parse(selection)
    // Home has no row in `working_folders`, so it is left out of the ids to look up.
    const ids = [...(primary === 'home' ? [] : [primary]), ...readonly, ...writable]
    const known = this.#database.all(
      'SELECT 1 FROM working_folders WHERE bot_id = ? AND id IN (SELECT value FROM json_each(?))',
      botId,
      JSON.stringify(ids),
    )
    // A row counts once however often its id is listed, so a repeated folder is refused like an
    // unknown one: two entries of the same id find one row, and 1 < 2.
    if (known.length < ids.length) refuse('Unknown working folder')
    return ids
  }

  insertReadonly(botId: string, topicId: string, folderIds: readonly string[]): void {
    for (const [position, folderId] of folderIds.entries()) {
      insertRow(this.#database, 'topic_folders', { conversationId: topicId, botId, folderId, position })
    }
  }

  insertWritable(botId: string, topicId: string, folderIds: readonly string[]): void {
    for (const [index, folderId] of folderIds.entries()) {
      // Read-only positions start at 0, so the first writable folder comes right after the highest
      // position a full read-only list can use, and the two ranges don't meet.
      const position = firstWritablePosition + index
      insertRow(this.#database, 'topic_folders', { conversationId: topicId, botId, folderId, position })
      // Without this marker `selection` would report the folder as read-only.
      insertRow(this.#database, 'topic_writable_folders', { conversationId: topicId, folderId })
    }
  }

  /** Whether anything changed. A topic once marked as an editor session's stays one. */
  set(botId: string, topicId: string, selection: FolderSelection, { acpSession = false } = {}): boolean {
    const { primary, readonly, writable = [] } = FolderSelectionSchema.parse(selection)
    return this.#database.transaction(() => {
      const topic = this.#database.get(
        `SELECT 1 FROM conversations
        WHERE id = ? AND bot_id = ? AND kind = 'dm' AND archived_at IS NULL AND internal_task_id IS NULL`,
        topicId,
        botId,
      )
      if (!topic) refuse('Unknown topic')
      const ids = this.validate(botId, selection)
      const old = this.selection(topicId)
      // The condition on `acp_session` makes the count positive only the first time. Marking comes
      // before the comparison below, so it takes effect even when the folders stay the same, and
      // that alone counts as a change.
      const marked =
        acpSession && this.#database.run('UPDATE conversations SET acp_session = 1 WHERE id = ? AND acp_session = 0', topicId) > 0
      const oldLists = [old.primary, old.readonly, old.writable ?? []]
      // Order matters here: the same read-only folders in another order are a change, and raise
      // the revision.
      if (isDeepStrictEqual(oldLists, [primary, readonly, writable])) return marked

      this.#database.run(
        'UPDATE conversations SET workplace_folder_id = ?, workplace_revision = workplace_revision + 1 WHERE id = ?',
        primary,
        topicId,
      )
      // The old rows go first, as the new lists use the same positions again from 0.
      this.#database.run('DELETE FROM topic_folders WHERE conversation_id = ?', topicId)
      this.insertReadonly(botId, topicId, readonly)
      this.insertWritable(botId, topicId, writable)
      const oldIds = new Set(oldLists.flat())
      // Only folders new to the topic count as used now. Going from home with `a` to main folder
      // `b` with `a` touches `b` alone.
      this.#database.run(
        'UPDATE working_folders SET last_used_at = ? WHERE bot_id = ? AND id IN (SELECT value FROM json_each(?))',
        now(),
        botId,
        JSON.stringify(ids.filter((id) => !oldIds.has(id))),
      )
      return true
    })
  }

  #isKnown(botId: string, folderId: string): boolean {
    return folderId === 'home' || this.#database.get('SELECT 1 FROM working_folders WHERE id = ? AND bot_id = ?', folderId, botId) !== undefined
  }

  get #database() {
    return this.#store.database
  }
}
