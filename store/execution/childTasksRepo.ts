import { randomUUID } from 'node:crypto'

import type { Page } from '#contract/common/page.ts'
import type { ExecutionScope } from '#contract/execution/limits.ts'
import { type TaskStatus, type TaskSummary, TaskSummarySchema } from '#contract/execution/task.ts'

import { readPage } from '../base/page.ts'
import { columns, insertRow, now, readJson, type Row, updateRow, type Values } from '../base/rows.ts'
import { type TaskAuthority, TaskAuthoritySchema } from '../runs/taskAuthority.ts'
import type { Store } from '../store.ts'

export type NewChildTask = ExecutionScope &
  Pick<TaskSummary, 'parentTaskId' | 'rootRunId' | 'parentRunId' | 'title'> & {
    sourceToolCallId?: string
    prompt: string
    authority: TaskAuthority
  }

export interface ChildTask {
  summary: TaskSummary
  prompt: string
  /** The topic in which the task works, hidden from the person's lists; null once it is deleted. */
  ownTopicId: string | null
  /** Nothing when it can't be read: the task may then not go on. */
  authority: TaskAuthority | undefined
}

const maxResult = 16_000
const maxPage = 50
const live = "status IN ('queued', 'running', 'stopping')"

const summaryColumns = `source_conversation_id AS conversationId, ${columns(
  'id',
  'botId',
  'parentTaskId',
  'rootRunId',
  'parentRunId',
  'sourceToolCallId',
  'runId',
  'title',
  'status',
  'version',
  'createdAt',
  'updatedAt',
  'result',
  'resultTruncated',
  'needsVerification',
  'archivedAt',
  'deletedAt',
)}`

/** Work that running Bots gave to runs of their own, each in a private topic. */
export class ChildTasksRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  create({ botId, conversationId, prompt, authority, ...task }: NewChildTask): TaskSummary {
    const [id, ownTopicId, at] = [randomUUID(), randomUUID(), now()]
    return this.#database.transaction(() => {
      const folders = this.#store.topicFolders
      // It works where it was handed out.
      const { primary, readonly, writable = [] } = folders.selection(conversationId)
      const workplaceFolderId = primary === 'home' ? null : primary
      const topic = { id: ownTopicId, kind: 'dm', botId, workplaceFolderId, internalTaskId: id, title: task.title, createdAt: at, updatedAt: at }
      insertRow(this.#database, 'conversations', topic)
      folders.insertReadonly(botId, ownTopicId, readonly)
      folders.insertWritable(botId, ownTopicId, writable)
      this.#store.managedWorktrees.bindAlike(ownTopicId, conversationId)
      insertRow(this.#database, 'task_instances', {
        ...task,
        id,
        botId,
        conversationId: ownTopicId,
        sourceConversationId: conversationId,
        prompt,
        authorityJson: JSON.stringify(TaskAuthoritySchema.parse(authority)),
        status: 'queued',
        createdAt: at,
        updatedAt: at,
      })
      return this.#required(id)
    })
  }

  get(id: string): ChildTask | undefined {
    const row = this.#database.get<Row>(
      `SELECT ${summaryColumns}, prompt, conversation_id AS ownTopicId, authority_json AS authority FROM task_instances WHERE id = ?`,
      id,
    )
    if (!row) return undefined
    const { prompt, ownTopicId, authority, ...summary } = row
    return {
      summary: parseSummary(summary),
      prompt: String(prompt),
      ownTopicId: ownTopicId == null ? null : String(ownTopicId),
      authority: readJson(TaskAuthoritySchema, authority),
    }
  }

  /** The task that works in a topic of its own. */
  ofTopic(ownTopicId: string): TaskSummary | undefined {
    const row = this.#database.get<Row>(`SELECT ${summaryColumns} FROM task_instances WHERE conversation_id = ?`, ownTopicId)
    return row && parseSummary(row)
  }

  /** The tasks that the Bot started in a topic, newest first: those it still shows, or the archived ones. */
  list({ botId, conversationId }: ExecutionScope, { archived = false, before, limit = maxPage }: Page & { archived?: boolean } = {}) {
    const scope = [['source_conversation_id', conversationId], ['bot_id', botId]] as const
    const size = Math.min(limit, maxPage)
    const rows = readPage<Row>(this.#database, {
      table: 'task_instances',
      columns: summaryColumns,
      timeColumn: 'created_at',
      page: { before, limit: size },
      filters: [...scope, ['deleted_at', null], ['archived_at IS NOT NULL', Number(archived)]],
      cursorFilters: scope,
    })
    const items = rows.map(parseSummary)
    return { items, nextBefore: items.length === size ? (items.at(-1)?.id ?? null) : null }
  }

  /** Those that members started for a group's work, newest first, each with the group's task that it belongs to. */
  listForGroup(groupId: string, { before, limit = maxPage }: Page = {}) {
    const size = Math.min(limit, maxPage)
    const ofThread = (column: string): string =>
      `(SELECT task.${column} FROM group_tasks AS task WHERE thread_conversation_id = source_conversation_id)`
    const rows = this.#database.all<Row>(
      `SELECT ${summaryColumns}, ${ofThread('id')} AS groupTaskId, ${ofThread('title')} AS groupTaskTitle FROM task_instances
      WHERE source_conversation_id IN (SELECT id FROM conversations WHERE group_id = ?1) AND deleted_at IS NULL AND archived_at IS NULL
        AND (?2 IS NULL OR (created_at, id) < (SELECT created_at, id FROM task_instances WHERE id = ?2))
      ORDER BY created_at DESC, id DESC LIMIT ?3`,
      groupId, before ?? null, size,
    )
    const items = rows.map(({ groupTaskId, groupTaskTitle, ...row }) => ({
      ...parseSummary(row),
      groupTaskId: groupTaskId === null ? null : String(groupTaskId),
      groupTaskTitle: groupTaskTitle === null ? null : String(groupTaskTitle),
    }))
    return { items, nextBefore: items.length === size ? (items.at(-1)?.id ?? null) : null }
  }

  /** The tasks under way that spend the root run's budget, oldest first. */
  liveOf(rootRunId: string): TaskSummary[] {
    const sql = `SELECT ${summaryColumns} FROM task_instances WHERE root_run_id = ? AND ${live} ORDER BY created_at, id`
    return this.#database.all<Row>(sql, rootRunId).map(parseSummary)
  }

  /** A run begins with the task, or takes it up again. */
  start(id: string, runId: string): TaskSummary | undefined {
    return this.#database.transaction(() => {
      const started = this.#change(id, { runId, status: 'running', result: null, resultTruncated: false, needsVerification: false })
      if (started) this.#database.run('INSERT INTO task_attempts VALUES (?, ?) ON CONFLICT DO NOTHING', id, runId)
      return started
    })
  }

  /** Its run is asked to end. */
  stop(id: string): TaskSummary | undefined {
    return this.#change(id, { status: 'stopping' }, live)
  }

  /** A task that has ended already keeps its outcome. */
  finish(id: string, status: Exclude<TaskStatus, 'queued' | 'running' | 'stopping'>, result: string | null = null): TaskSummary | undefined {
    const resultTruncated = result !== null && result.length > maxResult
    return this.#change(id, { status, result: result?.slice(0, maxResult), resultTruncated }, live)
  }

  archive(id: string): TaskSummary | undefined {
    return this.#change(id, { archivedAt: now() }, `NOT ${live}`)
  }

  /** Back from the archive. */
  restore(id: string): TaskSummary | undefined {
    return this.#change(id, { archivedAt: null }, 'archived_at IS NOT NULL')
  }

  /** Only marked, since receipts still count the task. */
  remove(id: string): TaskSummary | undefined {
    return this.#change(id, { deletedAt: now() }, `NOT ${live}`)
  }

  /** At start-up, after the tool journal: the tasks that were under way can be resumed, once the person has checked the uncertain ones. */
  recover(): void {
    this.#database.run(
      `UPDATE task_instances SET status = 'interrupted', version = version + 1, updated_at = ?,
        needs_verification = EXISTS (SELECT 1 FROM tool_executions AS execution
          WHERE execution.run_id = task_instances.run_id AND state = 'unknown' AND effect_class <> 'idempotent')
      WHERE ${live}`,
      now(),
    )
  }

  get #database() {
    return this.#store.database
  }

  #required(id: string): TaskSummary {
    const task = this.get(id)
    if (!task) throw new Error('task_missing')
    return task.summary
  }

  /** Nothing for an unknown task, and for one that isn't in a state that allows the change. */
  #change(id: string, values: Values, condition = 'true'): TaskSummary | undefined {
    return this.#database.transaction(() => {
      const allowed = this.#database.get(`SELECT 1 FROM task_instances WHERE id = ? AND ${condition}`, id)
      if (!allowed) return undefined
      updateRow(this.#database, 'task_instances', id, { ...values, updatedAt: now() })
      this.#database.run('UPDATE task_instances SET version = version + 1 WHERE id = ?', id)
      return this.#required(id)
    })
  }
}

const parseSummary = (row: Row): TaskSummary =>
  TaskSummarySchema.parse({ ...row, resultTruncated: row.resultTruncated === 1, needsVerification: row.needsVerification === 1 })
