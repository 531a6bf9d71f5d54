import { randomUUID } from 'node:crypto'

import { IdSchema } from '#contract/common/id.ts'
import type { Page } from '#contract/common/page.ts'
import { type ModelOverride, ModelOverrideSchema } from '#contract/providers/modelReference.ts'
import type { Conversation } from '#contract/topics/conversation.ts'
import type { FolderSelection } from '#contract/topics/folders.ts'

import type { SqlValue } from '../base/database.ts'
import { refuse } from '../base/errors.ts'
import { visibleImport } from '../base/importVisibility.ts'
import { readPage } from '../base/page.ts'
import { insertRow, now, type Row, updateRow } from '../base/rows.ts'
import { readSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'
import { mainTopicOf } from './mainTopic.ts'
import { modelOverrideProjection, parseConversation, topicColumns } from './topicRow.ts'
import { topicsWithin } from './topicsWithin.ts'

const currentKey = (botId: string): string => `topic:${botId}`

/** How many of a Bot's newest topics are looked at for one that is not a routine's. */
const latestLimit = 50

export interface NewTopic {
  botId: string
  veskSessionFile?: string
  /** Without it the topic starts with the folders of the Bot's previous one. */
  workplace?: FolderSelection
}

export interface RunScope {
  botId: string
  conversationId: string
  groupId?: string | null
  taskId?: string | null
}

export class ConversationsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): Conversation | undefined {
    return this.#first(`id = ? AND ${visibleImport}`, id)
  }

  /** Direct topics of all Bots or of one in the order of creation, archived and routine topics included. */
  list(botId?: string): Conversation[] {
    const where = `kind = 'dm' AND internal_task_id IS NULL AND ${visibleImport}`
    const rows =
      botId === undefined
        ? this.#database.all<Row>(`SELECT ${topicColumns} FROM conversations WHERE ${where} ORDER BY rowid`)
        : this.#database.all<Row>(`SELECT ${topicColumns} FROM conversations WHERE bot_id = ? AND ${where} ORDER BY rowid`, botId)
    return rows.map(parseConversation)
  }

  /** The Bot's active topics, the latest updated first. */
  topics(botId: string, page: Page = {}): Conversation[] {
    return this.#page('updated_at', page, [
      ['bot_id', botId],
      ['archived_at', null],
      ['internal_task_id', null],
      ['import_id', null],
    ])
  }

  create({ botId, veskSessionFile, workplace }: NewTopic): Conversation {
    IdSchema.parse(botId)
    return this.#database.transaction(() => {
      const folders = this.#store.topicFolders
      const selection = workplace ?? folders.initial(botId)
      folders.validate(botId, selection)
      const id = randomUUID()
      const at = now()
      insertRow(this.#database, 'conversations', {
        id,
        kind: 'dm',
        botId,
        veskSessionFile,
        workplaceFolderId: selection.primary,
        createdAt: at,
        updatedAt: at,
      })
      folders.insertReadonly(botId, id, selection.readonly)
      folders.insertWritable(botId, id, selection.writable ?? [])
      if (veskSessionFile) this.#store.botSessions.set(botId, id, veskSessionFile)
      insertRow(this.#database, 'sidebar_entries', { conversationKey: `dm:${botId}`, botId }, 'ON CONFLICT DO NOTHING')
      return this.#required(id)
    })
  }

  /** A new topic of the Bot that works in the same folders as another one, with the same model and limits. */
  createAlike(botId: string, sourceId: string): Conversation {
    return this.#database.transaction(() => {
      const topic = this.create({ botId, workplace: this.#store.topicFolders.selection(sourceId) })
      this.#store.managedWorktrees.bindAlike(topic.id, sourceId)
      this.setTopicModel(topic.id, this.get(sourceId)?.modelOverride ?? null)
      const { version, mode, limits } = this.#store.executionSettings.get({ botId, conversationId: sourceId })
      if (version > 0) this.#store.executionSettings.set({ botId, conversationId: topic.id }, 0, { mode, limits })
      return topic
    })
  }

  /** A group's new main topic, which becomes its current one; or, under a parent, a thread. */
  createGroup(groupId: string, parentId?: string): Conversation {
    IdSchema.parse(groupId)
    if (parentId !== undefined) {
      const parent = this.get(parentId)
      if (parent?.kind !== 'group' || parent.groupId !== groupId) refuse('Invalid thread parent')
    }
    return this.#database.transaction(() => {
      const id = randomUUID()
      const at = now()
      const kind = parentId === undefined ? 'group' : 'thread'
      insertRow(this.#database, 'conversations', { id, kind, groupId, threadOf: parentId, createdAt: at, updatedAt: at })
      if (kind === 'group') {
        this.#database.run(
          `INSERT INTO group_current_topics (group_id, conversation_id) VALUES (?, ?)
          ON CONFLICT (group_id) DO UPDATE SET conversation_id = excluded.conversation_id`,
          groupId,
          id,
        )
      }
      return this.#required(id)
    })
  }

  /** The group's current main topic. */
  forGroup(groupId: string): Conversation | undefined {
    return this.#first(`id = ${mainTopicOf('?1')}`, groupId)
  }

  threads(groupId: string, page: Page = {}): Conversation[] {
    return this.#page('created_at', page, [['group_id', groupId], ['kind', 'thread']])
  }

  switchTopic(botId: string, id: string): Conversation {
    const topic = this.get(id)
    if (topic?.kind !== 'dm' || topic.botId !== botId || topic.archivedAt || this.isInternal(id)) refuse('Unknown topic')
    writeSetting(this.#database, currentKey(botId), JSON.stringify(id))
    return topic
  }

  /** The topic that the person last chose with this Bot; nothing once that one is archived. */
  currentDmIfPresent(botId: string): Conversation | undefined {
    const chosenId = this.currentId(botId)
    const chosen = chosenId === undefined ? undefined : this.get(chosenId)
    if (chosen?.kind === 'dm' && chosen.botId === botId) {
      if (chosen.archivedAt) return undefined
      if (!this.isInternal(chosen.id)) return chosen
    }
    return this.latestChatTopic(botId)
  }

  /** A routine's topic is newest when the routine was just made, but it isn't where the person talks. */
  latestChatTopic(botId: string): Conversation | undefined {
    const newest = this.topics(botId, { limit: latestLimit })
    return newest.find((topic) => !topic.routineId) ?? newest[0]
  }

  currentDm(botId: string): Conversation {
    return this.currentDmIfPresent(botId) ?? this.ensureDm(botId)
  }

  /** The Bot's oldest active topic, made when there is none. */
  ensureDm(botId: string): Conversation {
    return this.#database.transaction(
      () =>
        this.#first('bot_id = ? AND archived_at IS NULL AND internal_task_id IS NULL AND import_id IS NULL ORDER BY rowid', botId) ??
        this.create({ botId }),
    )
  }

  /** The id stored as the Bot's current topic, whether or not that topic still can be. */
  currentId(botId: string): string | undefined {
    const stored = readSetting(this.#database, currentKey(botId))
    return stored === undefined ? undefined : IdSchema.parse(JSON.parse(stored))
  }

  update(id: string, { veskSessionFile }: { veskSessionFile: string | null }): Conversation | undefined {
    return this.#database.transaction(() => {
      const topic = this.get(id)
      if (!topic) return undefined
      if (topic.kind !== 'dm' || !topic.botId) refuse('Group sessions require BotSessionsRepo')
      updateRow(this.#database, 'conversations', id, { veskSessionFile, updatedAt: now() })
      if (veskSessionFile) this.#store.botSessions.set(topic.botId, id, veskSessionFile)
      else this.#store.botSessions.remove(topic.botId, id)
      return this.get(id)
    })
  }

  rename(id: string, title: string): void {
    updateRow(this.#database, 'conversations', id, { title })
  }

  archive(id: string): void {
    const at = now()
    updateRow(this.#database, 'conversations', id, { archivedAt: at, updatedAt: at })
  }

  restore(id: string): void {
    updateRow(this.#database, 'conversations', id, { archivedAt: null, updatedAt: now() })
  }

  /** Deletes the topic with the threads and child tasks under it, their messages, attachments, runs and sessions. */
  remove(id: string): boolean {
    return this.#database.transaction(() => {
      const topicIds = topicsWithin(this.#database, 'id', id)
      this.#store.attachments.removeTopicFiles(topicIds)
      this.#store.removedFiles.deleteAfterCommit()
      return this.#database.run('DELETE FROM conversations WHERE id IN (SELECT value FROM json_each(?))', topicIds) > 0
    })
  }

  setTopicModel(id: string, override: ModelOverride | null): void {
    const modelOverride = override && JSON.stringify(ModelOverrideSchema.parse(override))
    updateRow(this.#database, 'conversations', id, { modelOverride })
  }

  /** For which model the person has read that the topic has become long. */
  contextHintRead(id: string): string | undefined {
    return this.#database.get<{ model: string | null }>('SELECT context_hint_read AS model FROM conversations WHERE id = ?', id)?.model ?? undefined
  }

  readContextHint(id: string, model: string | null): void {
    updateRow(this.#database, 'conversations', id, { contextHintRead: model })
  }

  /** The model for a run there: the group task's, else the topic's, else that of the topic above a thread. */
  runModelOverride({ botId, conversationId, groupId = null, taskId = null }: RunScope): ModelOverride | undefined {
    const row = this.#database.get<{ override: SqlValue }>(
      `SELECT coalesce(
        (SELECT task.model_override FROM group_tasks AS task
          JOIN conversations AS thread ON thread.id = task.thread_conversation_id
          WHERE task.id = ? AND task.group_id = topic.group_id AND task.assignee_bot_id = ?
            AND topic.id IN (thread.id, thread.thread_of)),
        topic.model_override,
        (SELECT parent.model_override FROM conversations AS parent
          WHERE parent.id = topic.thread_of AND parent.kind = 'group' AND parent.group_id = topic.group_id)
      ) AS override
      FROM conversations AS topic
      WHERE topic.id = ? AND (topic.kind = 'dm' AND topic.bot_id = ? OR topic.group_id = ?)`,
      taskId,
      botId,
      conversationId,
      botId,
      groupId,
    )
    return modelOverrideProjection(row?.override).modelOverride
  }

  hasImages(id: string): boolean {
    const row = this.#database.get(
      `SELECT 1 FROM topic_images AS image JOIN attachments ON attachments.id = attachment_id
      WHERE image.conversation_id = ?1 AND (
        EXISTS (SELECT 1 FROM messages WHERE id = attachments.message_id AND conversation_id = ?1)
        OR EXISTS (SELECT 1 FROM message_attachment_links AS link JOIN messages ON messages.id = link.message_id
          WHERE link.attachment_id = attachments.id AND messages.conversation_id = ?1))
      LIMIT 1`,
      id,
    )
    return row !== undefined
  }

  /** The group's topic in which work goes on, also when that is done in the private topic of a task that a member handed on. */
  inGroup(id: string): { groupId: string; topicId: string } | undefined {
    return this.#database.get(
      `WITH RECURSIVE above (id) AS (
        SELECT ?1 UNION SELECT source_conversation_id FROM task_instances JOIN above ON task_instances.conversation_id = above.id
      )
      SELECT group_id AS groupId, topic.id AS topicId FROM above JOIN conversations AS topic ON topic.id = above.id
      WHERE group_id IS NOT NULL LIMIT 1`,
      id,
    )
  }

  /** The private topic of a task that the program runs on its own. */
  isInternal(id: string): boolean {
    return this.#database.get('SELECT 1 FROM conversations WHERE id = ? AND internal_task_id IS NOT NULL', id) !== undefined
  }

  get #database() {
    return this.#store.database
  }

  #first(where: string, ...values: SqlValue[]): Conversation | undefined {
    const row = this.#database.get<Row>(`SELECT ${topicColumns} FROM conversations WHERE ${where} LIMIT 1`, ...values)
    return row && parseConversation(row)
  }

  #required(id: string): Conversation {
    const topic = this.get(id)
    if (!topic) throw new Error('topic_missing')
    return topic
  }

  #page(timeColumn: string, page: Page, filters: readonly (readonly [string, SqlValue])[]): Conversation[] {
    const query = { table: 'conversations', columns: topicColumns, timeColumn, page, filters }
    return readPage<Row>(this.#database, query).map(parseConversation)
  }
}
