/*
 * Stores a group's main topics and moves the group's folders along with them. The current topic's
 * folders are rows in group_folders; those of a topic that was left wait as JSON in
 * group_topic_folders, with their primary folder and revision. Changing the current topic
 * therefore has a fixed order inside one transaction: keep the outgoing folders, change the topic,
 * then put the incoming folders into the live rows. Readers of a topic's folders first ask
 * topics.forGroup which topic is current, and so choose between the live rows and the kept copy.
 */
import * as z from 'zod'

import type { GroupFolder } from '#contract/groups/group.ts'
import type { Conversation } from '#contract/topics/conversation.ts'

import type { SqlValue } from '../base/database.ts'
import { refuse } from '../base/errors.ts'
import { likePattern } from '../base/likePattern.ts'
import { defaultPageLimit } from '../base/page.ts'
import { columns, insertRow, readJson, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { parseConversation, topicColumns } from '../topics/topicRow.ts'

export interface GroupTopicQuery {
  /** The last topic of the previous page. */
  before?: string | undefined
  limit?: number | undefined
  /** What the title must hold. */
  query?: string | undefined
  /**
   * True lists archived topics alone, false or nothing the others alone; no value gives both.
   */
  archived?: boolean | undefined
}

/**
 * Checks the folders that come back from JSON, so these fields and the columns that current()
 * selects must change together.
 */
const rowSchema = z.object({
  id: z.string(), path: z.string(), location: z.string(), displayPath: z.string().nullable(), position: z.number(), createdAt: z.string(),
})
type FolderRow = z.infer<typeof rowSchema>

/** The folders of one topic. */
export interface TopicFolders {
  folders: readonly FolderRow[]
  primaryFolderId: string | null
}

/** The topics in which a person talks with a group. One is current, and the group's folders are those of that one. */
export class GroupTopicsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** The latest first. */
  list(groupId: string, { before, limit = defaultPageLimit, query, archived = false }: GroupTopicQuery = {}): Conversation[] {
    // Each value is pushed together with its condition, because the placeholders are filled by
    // position; the limit comes last.
    const conditions = ['group_id = ?', "kind = 'group'", `archived_at IS ${archived ? 'NOT ' : ''}NULL`]
    const values: SqlValue[] = [groupId]
    if (query) {
      // String.raw keeps the backslash that SQL needs as the escape character; in a plain template
      // it would vanish.
      conditions.push(String.raw`title LIKE ? ESCAPE '\'`)
      values.push(likePattern(query))
    }
    if (before !== undefined) {
      // The id breaks ties between topics with the same updated_at. If before names no topic of
      // this group, the comparison is NULL and the page comes back empty.
      conditions.push('(updated_at, id) < (SELECT updated_at, id FROM conversations WHERE id = ? AND group_id = ?)')
      values.push(before, groupId)
    }
    const sql = `SELECT ${topicColumns} FROM conversations WHERE ${conditions.join(' AND ')} ORDER BY updated_at DESC, id DESC LIMIT ?`
    return this.#database.all<Row>(sql, ...values, limit).map(parseConversation)
  }

  messageCount(topicId: string): number {
    return this.#database.get<{ count: number }>('SELECT count(*) AS count FROM messages WHERE conversation_id = ?', topicId)?.count ?? 0
  }

  /** The topic that the request began before. */
  ofRequest(groupId: string, requestId: string): string | undefined {
    // The group is that of the topic, so a request id that led to a topic of another group finds
    // nothing.
    return this.#database.get<{ id: string }>(
      `SELECT conversation_id AS id FROM group_topic_requests JOIN conversations ON conversations.id = conversation_id
      WHERE request_id = ? AND group_id = ?`, requestId, groupId)?.id
  }

  /** Begins a topic in these folders, and makes it the current one. */
  create(groupId: string, folders: TopicFolders, requestId?: string): Conversation {
    return this.#database.transaction(() => {
      // Must come before createGroup: #keepFolders saves under whichever topic is current, and
      // after that call it would be the new one.
      this.#keepFolders(groupId)
      const topic = this.#store.topics.createGroup(groupId)
      if (requestId !== undefined) insertRow(this.#database, 'group_topic_requests', { requestId, conversationId: topic.id })
      this.#useFolders(groupId, folders)
      return topic
    })
  }

  /** Makes a topic the current one. */
  switch(groupId: string, topicId: string): void {
    this.#database.transaction(() => {
      const topic = this.#store.topics.get(topicId)
      if (topic?.groupId !== groupId || topic.kind !== 'group') refuse('group_topic_unavailable')
      // Switching to the topic that is current already leaves the folders and updatedAt untouched.
      if (this.#store.topics.forGroup(groupId)?.id === topicId) return
      // Runs before the current topic changes, or the outgoing folders would overwrite the kept
      // ones of the incoming topic.
      this.#keepFolders(groupId)
      insertRow(this.#database, 'group_current_topics', { groupId, conversationId: topicId },
        'ON CONFLICT (group_id) DO UPDATE SET conversation_id = excluded.conversation_id')
      this.#useFolders(groupId, this.#kept(topicId) ?? { folders: [], primaryFolderId: null })
      // The live rows hold these folders now, so the copy goes, but only after #kept has read it
      // above.
      this.#database.run('DELETE FROM group_topic_folders WHERE conversation_id = ?', topicId)
    })
  }

  setFolders(groupId: string, topicId: string, folders: TopicFolders): void {
    this.#database.transaction(() => {
      // Another topic than the current one gets only a new kept copy. Its revision goes from 4 to
      // 5, say, and a topic with nothing kept starts at 1.
      if (this.#store.topics.forGroup(groupId)?.id === topicId) this.#useFolders(groupId, folders)
      else this.#keep(topicId, folders, (this.#kept(topicId)?.revision ?? 0) + 1)
    })
  }

  /** What a topic, or the one above a thread, works in. */
  folders(groupId: string, topicId: string): { folders: GroupFolder[]; primaryFolderId: string | null; revision: number } {
    const topic = this.#store.topics.get(topicId)
    const mainId = topic?.threadOf ?? topicId
    const { groupFolders } = this.#store
    const { primaryFolderId, revision } = groupFolders.identity(groupId)
    // The current topic skips the kept copy, since its folders are the live ones. Where nothing is
    // kept, the group's present folders are the answer.
    const kept = this.#store.topics.forGroup(groupId)?.id === mainId ? undefined : this.#kept(mainId)
    if (!kept) return { folders: groupFolders.list(groupId), primaryFolderId, revision }
    return { folders: kept.folders.map((row) => groupFolders.shown(row, kept.primaryFolderId)), primaryFolderId: kept.primaryFolderId, revision: kept.revision }
  }

  /** The group's present folders. */
  current(groupId: string): TopicFolders {
    const folders = this.#database.all<FolderRow>(
      `SELECT ${columns('id', 'path', 'location', 'displayPath', 'position', 'createdAt')} FROM group_folders WHERE group_id = ? ORDER BY position, id`, groupId)
    return { folders, primaryFolderId: this.#store.groupFolders.identity(groupId).primaryFolderId }
  }

  /** All that the group's topics ever had, each once. */
  used(groupId: string): GroupFolder[] {
    const rows = this.#database.all<{ folders: string }>(
      `SELECT folders FROM group_topic_folders JOIN conversations ON conversations.id = conversation_id
      WHERE group_id = ? ORDER BY updated_at DESC`, groupId)
    const all = [...this.current(groupId).folders, ...rows.flatMap(({ folders }) => readJson(z.array(rowSchema), folders) ?? [])]
    // Setting a key again in a Map replaces the value but not its place, so reversing first lets
    // the newest record win. With A1, B, A2, where A1 and A2 share a location and path, the Map
    // holds A1, B, and reversing back gives B, A1.
    const byPlace = new Map(all.toReversed().map((folder) => [`${folder.location}:${folder.path}`, folder]))
    return [...byPlace.values()].toReversed().map((folder) => this.#store.groupFolders.shown(folder, null))
  }

  get #database() {
    return this.#store.database
  }

  #kept(topicId: string): (TopicFolders & { revision: number }) | undefined {
    const row = this.#database.get<{ folders: string; primaryFolderId: string | null; revision: number }>(
      `SELECT ${columns('folders', 'primaryFolderId', 'revision')} FROM group_topic_folders WHERE conversation_id = ?`, topicId)
    return row && { ...row, folders: readJson(z.array(rowSchema), row.folders) ?? [] }
  }

  #keepFolders(groupId: string): void {
    const topic = this.#store.topics.forGroup(groupId)
    if (!topic) return
    this.#keep(topic.id, this.current(groupId), this.#store.groupFolders.identity(groupId).revision)
  }

  #keep(conversationId: string, { folders, primaryFolderId }: TopicFolders, revision: number): void {
    insertRow(this.#database, 'group_topic_folders', { conversationId, folders: JSON.stringify(folders), primaryFolderId, revision },
      `ON CONFLICT (conversation_id) DO UPDATE
      SET folders = excluded.folders, primary_folder_id = excluded.primary_folder_id, revision = excluded.revision`)
  }

  #useFolders(groupId: string, { folders, primaryFolderId }: TopicFolders): void {
    this.#database.run('DELETE FROM group_folders WHERE group_id = ?', groupId)
    // Folders keep their ids through keeping and restoring, so the primary folder's id still fits
    // when it is set after them.
    for (const folder of folders) insertRow(this.#database, 'group_folders', { ...folder, groupId })
    this.#store.groupFolders.setPrimary(groupId, primaryFolderId)
    updateRow(this.#database, 'groups', groupId, { updatedAt: new Date().toISOString() })
  }
}
