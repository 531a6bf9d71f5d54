import { randomUUID } from 'node:crypto'

import { type Message, MessageSchema } from '#contract/chat/message.ts'
import { attachmentContinuationOf, recordedFacts } from '#contract/chat/usage.ts'

import type { SqlValue } from '../base/database.ts'
import { refuse } from '../base/errors.ts'
import { visibleImport } from '../base/importVisibility.ts'
import { defaultPageLimit } from '../base/page.ts'
import { defined, insertRow, json, now, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { messageColumns, parseMessage } from './messageRow.ts'
import { type RoutineTopicReference, routineTopicReference } from './routineTopicReference.ts'

const maxPage = 200
const maxSelection = 50
const titleLength = 20

const changeSchema = MessageSchema.pick({ content: true, status: true, runId: true, errorCode: true, usage: true }).partial()
export type MessageChange = Partial<Pick<Message, 'content' | 'status' | 'runId' | 'errorCode' | 'usage'>>

export type NewMessage = Pick<Message, 'conversationId' | 'role' | 'content' | 'status'> &
  Partial<Pick<Message, 'id' | 'botId' | 'runId' | 'errorCode' | 'usage' | 'mentions' | 'routineTrigger' | 'taskResult' | 'createdAt'>> & {
    /** The sidebar's mark in place of the usual one: a Bot's message is unread, the person's own is not. */
    markUnread?: boolean
  }

interface TopicFacts {
  kind: string
  botId: string | null
  groupId: string | null
  internal: number
  botActive: number | null
}

/** The messages of every topic, and what each of them changes around it: title, sidebar, event log. */
export class MessagesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): Message | undefined {
    return this.withDetails(this.#all(`id = ? AND ${visibleImport}`, id))[0]
  }

  create(message: NewMessage): Message {
    return this.#database.transaction(() => this.insert(message))
  }

  /** Inside the caller's write transaction. The result has neither tool calls nor attachments yet. */
  insert({ markUnread, ...input }: NewMessage): Message {
    const topic = this.#topic(input.conversationId)
    const botId = input.role === 'user' ? null : (input.botId ?? topic.botId)
    this.#checkSpeaker(topic, input, botId)
    const at = input.createdAt ?? this.#nextTime(input.conversationId)
    const message = MessageSchema.parse({
      mentions: [],
      runId: null,
      errorCode: null,
      usage: null,
      ...defined(input),
      id: input.id ?? randomUUID(),
      botId,
      createdAt: at,
      updatedAt: at,
    })
    if (message.taskResult) this.#checkTaskResult(topic, message, message.taskResult)

    const { taskResult } = message
    insertRow(this.#database, 'messages', {
      id: message.id,
      conversationId: message.conversationId,
      role: message.role,
      content: message.content,
      status: message.status,
      runId: message.runId,
      errorCode: message.errorCode,
      usage: json(message.usage),
      botId,
      mentions: JSON.stringify(message.mentions),
      routineTrigger: json(message.routineTrigger),
      taskResultId: taskResult?.taskId,
      createdAt: at,
      updatedAt: at,
    })
    if (taskResult) insertRow(this.#database, 'group_task_results', { taskId: taskResult.taskId, messageId: message.id })
    this.#touchTopic(topic, message)
    // A page of further attachments is neither news nor the end of a reply.
    const continues = attachmentContinuationOf(message) !== undefined
    if (!topic.internal && !continues) {
      const key = topic.kind === 'dm' ? `dm:${topic.botId}` : `group:${topic.groupId}`
      this.#store.sidebar.activity(key, markUnread ?? message.role !== 'user')
    }
    if (message.status !== 'streaming' && !continues) this.#appendFinalized(message)
    return message
  }

  /** Null is a value; a usage replaces the old one whole. */
  update(id: string, change: MessageChange): Message | undefined {
    return this.#change(id, () => change)
  }

  /** Adds to the facts that are recorded about the message, whoever recorded the others. */
  record(id: string, facts: Record<string, Message['usage']>, change: Omit<MessageChange, 'usage'> = {}): Message | undefined {
    return this.#change(id, (message) => ({ ...change, usage: { ...recordedFacts(message), ...facts } }))
  }

  /** The page that ends before a message, or the newest one; oldest first. */
  list(topicId: string, { before, limit = defaultPageLimit }: { before?: string; limit?: number } = {}): Message[] {
    if (!Number.isSafeInteger(limit) || limit < 1 || limit > maxPage) refuse('Invalid message limit')
    const inTopic = `conversation_id = ?1 AND ${visibleImport}`
    const newestFirst = 'ORDER BY created_at DESC, rowid DESC LIMIT ?2'
    const rows =
      before === undefined
        ? this.#all(`${inTopic} ${newestFirst}`, topicId, limit)
        : this.#all(
            `${inTopic} AND (created_at, rowid) < (SELECT created_at, rowid FROM messages WHERE id = ?3 AND ${inTopic}) ${newestFirst}`,
            topicId,
            limit,
            before,
          )
    return this.withDetails(rows.reverse())
  }

  /** These messages of the topic in the order of time; others are left out. */
  selection(topicId: string, ids: readonly string[]): Message[] {
    if (ids.length < 1 || ids.length > maxSelection) refuse('Invalid message selection')
    const where = `conversation_id = ? AND id IN (SELECT value FROM json_each(?)) AND ${visibleImport}`
    return this.withDetails(this.#all(`${where} ORDER BY created_at, rowid`, topicId, JSON.stringify(ids)))
  }

  /** The same messages with their tool calls and attachments, in a fixed number of queries. */
  withDetails(messages: readonly Message[]): Message[] {
    const ids = messages.map(({ id }) => id)
    const tools = this.#store.toolCalls.forMessages(ids)
    const attachments = this.#store.attachments.forMessages(ids)
    return messages.map((message) => defined({ ...message, tools: tools.get(message.id), attachments: attachments.get(message.id) }))
  }

  remove(id: string): boolean {
    return this.#database.transaction(() => {
      if (this.#database.get('SELECT 1 FROM messages WHERE id = ? AND import_id IS NOT NULL', id)) refuse('import_topic_read_only')
      if (this.#database.get('SELECT 1 FROM tool_calls WHERE message_id = ?', id)) refuse('Cannot delete message with tool calls')
      this.#store.attachments.removeFiles(id)
      return this.#database.run('DELETE FROM messages WHERE id = ?', id) > 0
    })
  }

  /** What the person typed in the topic, on this computer or on the phone, read in pages as the caller goes on. */
  *personTypedContent(topicId: string): Generator<string> {
    let last: { createdAt: string; row: number } | undefined = { createdAt: '', row: 0 }
    while (last) {
      const page: { content: string; createdAt: string; row: number }[] = this.#database.all(
        `SELECT content, created_at AS createdAt, rowid AS row FROM messages
        WHERE conversation_id = ? AND (created_at, rowid) > (?, ?) AND role = 'user' AND import_id IS NULL
          AND usage ->> '$.inputOrigin' IN ('user', 'phone')
          AND usage -> '$.forward' IS NULL AND usage -> '$.dispatch' IS NULL AND usage -> '$.systemEvent' IS NULL
        ORDER BY created_at, rowid LIMIT ${defaultPageLimit}`,
        topicId,
        last.createdAt,
        last.row,
      )
      for (const { content } of page) yield content
      last = page.at(-1)
    }
  }

  /** Takes away the pause that a plan's checkpoint set on the run's replies, and no other pause. */
  clearPlanCheckpoint(runId: string, planId: string): Message[] {
    const changed = this.#database.all<{ id: string }>(
      `UPDATE messages SET usage = json_remove(usage, '$.executionPause'), updated_at = ?
      WHERE run_id = ? AND role = 'assistant'
        AND usage ->> '$.executionPause.reason' = 'checkpoint' AND usage ->> '$.executionPause.groupPlanId' = ?
      RETURNING id`,
      now(),
      runId,
      planId,
    )
    const ids = JSON.stringify(changed.map(({ id }) => id))
    return this.withDetails(this.#all(`id IN (SELECT value FROM json_each(?)) AND ${visibleImport} ORDER BY created_at, rowid`, ids))
  }

  /** The task was only a chat. A run has several replies when the person wrote meanwhile, and any of them may hold a pause. */
  markQuietChat(runId: string, messageId: string): number {
    return this.#database.run(
      `UPDATE messages SET usage = json_set(coalesce(usage, '{}'), '$.quietChat', json('true')), updated_at = ?
      WHERE role = 'assistant' AND (run_id = ? OR id = ?)`,
      now(),
      runId,
      messageId,
    )
  }

  /** Whether the topic holds a trace of the Bot's work, more than the empty reply of a run that did nothing. */
  hasRecoveryHistory(botId: string, topicId: string): boolean {
    const row = this.#database.get(
      `SELECT 1 FROM messages
      WHERE conversation_id = ? AND role <> 'user' AND (bot_id = ? OR bot_id IS NULL) AND (
        content <> '' OR run_id IS NULL OR usage -> '$.fileCheckpoint' IS NOT NULL
        OR NOT EXISTS (SELECT 1 FROM runs WHERE runs.id = run_id)
        OR EXISTS (SELECT 1 FROM tool_calls WHERE message_id = messages.id))
      LIMIT 1`,
      topicId,
      botId,
    )
    return row !== undefined
  }

  /** Whether the person wrote in the same topic after this message. */
  hasUserAfter(id: string): boolean {
    const row = this.#database.get(
      `SELECT 1 FROM messages AS earlier JOIN messages AS later ON later.conversation_id = earlier.conversation_id
      WHERE earlier.id = ? AND later.bot_id IS NULL AND later.role = 'user' AND later.rowid > earlier.rowid LIMIT 1`,
      id,
    )
    return row !== undefined
  }

  /** What the person's message may refer to in a routine's topic; the run is the one that the message started. */
  routineTopicReference(topicId: string, botId: string, messageId: string, sourceRunId: string): RoutineTopicReference | undefined {
    return routineTopicReference(this.#database, topicId, botId, messageId, sourceRunId)
  }

  get #database() {
    return this.#store.database
  }

  #all(where: string, ...values: SqlValue[]): Message[] {
    return this.#database.all<Row>(`SELECT ${messageColumns} FROM messages WHERE ${where}`, ...values).map(parseMessage)
  }

  /** Never before what the topic has already, since the clock may have been ahead: the last message stands last. */
  #nextTime(topicId: string): string {
    const newest = this.#database.get<{ at: string }>(
      'SELECT created_at AS at FROM messages WHERE conversation_id = ? ORDER BY created_at DESC LIMIT 1',
      topicId,
    )
    const time = now()
    return newest && newest.at > time ? newest.at : time
  }

  #change(id: string, changeOf: (current: Message) => MessageChange): Message | undefined {
    return this.#database.transaction(() => {
      const current = this.get(id)
      if (!current) return undefined
      const changes = defined(changeSchema.parse(changeOf(current)))
      const message = MessageSchema.parse({ ...current, ...changes, updatedAt: now() })
      const { content, status, runId, errorCode, usage, updatedAt } = message
      updateRow(this.#database, 'messages', id, { content, status, runId, errorCode, usage: json(usage), updatedAt })
      if (current.status === 'streaming' && status !== 'streaming') this.#appendFinalized(message)
      return message
    })
  }

  #topic(id: string): TopicFacts {
    const topic = this.#database.get<TopicFacts>(
      `SELECT kind, bot_id AS botId, group_id AS groupId, internal_task_id IS NOT NULL AS internal,
        (SELECT archived_at IS NULL FROM bots WHERE bots.id = bot_id) AS botActive
      FROM conversations WHERE id = ?`,
      id,
    )
    if (!topic) refuse('Unknown conversation')
    if (topic.botId && !topic.botActive) refuse('Bot archived')
    return topic
  }

  #checkSpeaker({ kind, botId, groupId }: TopicFacts, input: NewMessage, speakerId: string | null): void {
    if (input.role === 'user' && input.botId) refuse('User message cannot impersonate Bot')
    if (input.role !== 'user' && !speakerId) refuse('Bot speaker required')
    if (kind === 'dm' && speakerId && speakerId !== botId) refuse('Wrong DM Bot')
    if (!groupId) return
    if (speakerId && !this.#areMembers(groupId, [speakerId])) refuse('Speaker is not a member')
    if (input.mentions?.length && !this.#areMembers(groupId, input.mentions)) refuse('Mention is not a member')
  }

  #areMembers(groupId: string, botIds: readonly string[]): boolean {
    const members = this.#database.all(
      'SELECT 1 FROM group_members WHERE group_id = ? AND left_at IS NULL AND bot_id IN (SELECT value FROM json_each(?))',
      groupId,
      JSON.stringify(botIds),
    )
    return members.length === new Set(botIds).size
  }

  #checkTaskResult({ kind, groupId }: TopicFacts, message: Message, { taskId, threadId }: { taskId: string; threadId: string }): void {
    const task = this.#database.get(
      `SELECT 1 FROM group_tasks
      WHERE id = ? AND group_id = ? AND assignee_bot_id = ? AND thread_conversation_id = ? AND status = 'done'`,
      taskId,
      groupId,
      message.botId ?? null,
      threadId,
    )
    const isResult = kind === 'group' && message.role === 'assistant' && message.status === 'done' && !message.runId
    if (!task || !isResult) refuse('Wrong task result identity')
  }

  /** The first message of the person names the topic; a thread's activity is also that of the topic above it. */
  #touchTopic({ kind, groupId }: TopicFacts, { conversationId, role, content }: Message): void {
    const at = now()
    const title = role === 'user' && kind !== 'thread' ? Array.from(content.slice(0, 2 * titleLength)).slice(0, titleLength).join('') : ''
    this.#database.run(
      "UPDATE conversations SET updated_at = ?, title = CASE title WHEN '' THEN ? ELSE title END WHERE id = ?",
      at,
      title,
      conversationId,
    )
    if (!groupId) return
    const parent = 'SELECT thread_of FROM conversations WHERE id = ?'
    this.#database.run(`UPDATE conversations SET updated_at = ? WHERE id = (${parent})`, at, conversationId)
  }

  #appendFinalized(message: Message): void {
    const { runId, conversationId, updatedAt } = message
    if (!runId || !this.#database.get('SELECT 1 FROM runs WHERE id = ? AND conversation_id = ?', runId, conversationId)) return
    this.#store.runEvents.appendFinalized(runId, message, updatedAt)
  }
}
