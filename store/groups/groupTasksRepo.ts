import { randomUUID } from 'node:crypto'

import type { Page } from '#contract/common/page.ts'
import { cutText } from '#contract/common/text.ts'
import {
  type GroupTask,
  type GroupTaskPage,
  GroupTaskPageSchema,
  GroupTaskSchema,
  type GroupTaskStatus,
  type GroupTaskSummary,
  type GroupTaskSummaryQuery,
} from '#contract/groups/task.ts'
import { type ModelOverride, ModelOverrideSchema } from '#contract/providers/modelReference.ts'

import type { SqlValue } from '../base/database.ts'
import { refuse } from '../base/errors.ts'
import { type Filter, readPage } from '../base/page.ts'
import { columns, insertRow, json, now, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { mainTopicOf } from '../topics/mainTopic.ts'
import { modelOverrideProjection } from '../topics/topicRow.ts'
import { GroupTaskSourcesRepo } from './groupTaskSourcesRepo.ts'

export type NewGroupTask = Pick<
  GroupTask,
  'groupId' | 'assigneeBotId' | 'createdByBotId' | 'title' | 'instructions' | 'executionMode'
>

/** A task as it is stored, without what is derived from other records. */
const storedSchema = GroupTaskSchema.omit({ modelOverride: true, activity: true, source: true, handoff: true })
const taskColumns = columns(...storedSchema.keyof().options, 'modelOverride')

const maxSummary = 16_000

/** Written as in the index of the open tasks, so that it serves the query however many others there are. */
const openTasks = "(SELECT * FROM group_tasks WHERE status = 'open')"

/** The tasks of groups, each with a thread under the main topic that was current when it was given out. */
export class GroupTasksRepo {
  readonly #store: Store
  readonly #sources: GroupTaskSourcesRepo

  constructor(store: Store) {
    this.#store = store
    this.#sources = new GroupTaskSourcesRepo(store)
  }

  get(id: string): GroupTask | undefined {
    return this.#first('id = ?', id)
  }

  forThread(conversationId: string): GroupTask | undefined {
    return this.#first('thread_conversation_id = ?', conversationId)
  }

  setTaskModel(id: string, override: ModelOverride | null): void {
    const modelOverride = json(override && ModelOverrideSchema.parse(override))
    updateRow(this.#database, 'group_tasks', id, { modelOverride })
  }

  /** The tasks of the current topic, newest first, without those that a plain reply closed. */
  list(groupId: string, query: GroupTaskPage = {}): GroupTask[] {
    const { status, origin, section, ...page } = GroupTaskPageSchema.parse(query)
    const filters: Filter[] = [
      ['topic_conversation_id', this.#topicId(groupId)],
      ['quiet_at', null],
    ]
    if (status) filters.push(['status', status])
    if (section) filters.push(["(status = 'open')", Number(section === 'open')])
    if (origin) filters.push(['(SELECT kind FROM group_task_sources WHERE task_id = group_tasks.id)', origin])
    return this.#page('group_tasks', page, filters, [['group_id', groupId]])
  }

  /** Every task that the group ever had. */
  listForGroup(groupId: string, page: Page = {}, status?: GroupTaskStatus): GroupTask[] {
    const ofGroup: Filter = ['group_id', groupId]
    return this.#page('group_tasks', page, status ? [ofGroup, ['status', status]] : [ofGroup], [ofGroup])
  }

  /** The Bot's open tasks of the current topic. */
  openForBot(groupId: string, botId: string, page: Page = {}): GroupTask[] {
    return this.#page(openTasks, page, [
      ['group_id', groupId],
      ['assignee_bot_id', botId],
      ['topic_conversation_id', this.#topicId(groupId)],
    ])
  }

  /** The newest of these with that title, whatever its spaces and punctuation. */
  findOpenTitle(groupId: string, botId: string, title: string): GroupTask | undefined {
    const key = titleKey(this.#store.redact(title))
    const same = this.#openTitles(groupId, botId).find((task) => titleKey(task.title) === key)
    return same && this.get(same.id)
  }

  create({ title, instructions, executionMode = 'serial', ...fields }: NewGroupTask): GroupTask {
    return this.#database.transaction(() => {
      const group = this.#store.groups.get(fields.groupId) ?? refuse('Unknown group')
      if (group.coordinatorBotId !== fields.createdByBotId) refuse('Only coordinator assigns tasks')
      const isMember = group.members.some(({ botId }) => botId === fields.assigneeBotId)
      if (!isMember) refuse('Assignee must be an active member')
      const task = storedSchema.parse({
        ...fields,
        id: randomUUID(),
        threadConversationId: this.#store.topics.createGroup(group.id, group.conversationId).id,
        title: this.#store.redact(title),
        instructions: this.#store.redact(instructions),
        executionMode,
        status: 'open',
        summary: null,
        createdAt: now(),
        finishedAt: null,
      })
      insertRow(this.#database, 'group_tasks', { ...task, topicConversationId: group.conversationId })
      return task
    })
  }

  /** The first finish wins: a task that is closed already stays as it is. */
  finish(id: string, botId: string, status: 'done' | 'cancelled', summary?: string): GroupTask {
    return this.#database.transaction(() => {
      const task = this.#owned(id, botId)
      if (task.status !== 'open') return task
      const closed = {
        status,
        summary: summary === undefined ? null : cutText(this.#store.redact(summary), maxSummary),
        finishedAt: now(),
      }
      updateRow(this.#database, 'group_tasks', id, closed)
      return { ...task, ...closed }
    })
  }

  /** Cancels the open tasks of the current topic, of one Bot or of all. */
  cancelOpen(groupId: string, botId?: string): GroupTask[] {
    return this.#openTitles(groupId, botId).map((task) => this.finish(task.id, task.botId, 'cancelled'))
  }

  /** A plain reply answered what the person asked for. Nothing happens to a task that the coordinator gave out. */
  closeQuiet(id: string, botId: string): GroupTask | undefined {
    return this.#database.transaction(() => {
      const task = this.#owned(id, botId)
      if (task.status !== 'open' || task.source?.kind !== 'user') return undefined
      const at = now()
      updateRow(this.#database, 'group_tasks', id, { status: 'done', finishedAt: at, quietAt: at })
      return this.get(id)
    })
  }

  /** An open task no longer runs beside its siblings but after them. */
  serialFallback(id: string): GroupTask | undefined {
    this.#database.run("UPDATE group_tasks SET execution_mode = 'serial' WHERE id = ? AND status = 'open'", id)
    return this.get(id)
  }

  /** Remembers the coordinator's run that gave the task out, if that can be its source and it has none yet. */
  bindSource(id: string, runId: string): GroupTask | undefined {
    this.#sources.bind(id, runId)
    return this.get(id)
  }

  /** The same for the person's message that asked for it. */
  bindUserSource(id: string, messageId: string): GroupTask | undefined {
    this.#sources.bindUser(id, messageId)
    return this.get(id)
  }

  /** The cycle of work in which the task was given out. */
  bindCycle(id: string, cycleId: string | null): void {
    insertRow(this.#database, 'group_task_origins', { taskId: id, cycleId }, 'ON CONFLICT (task_id) DO UPDATE SET cycle_id = excluded.cycle_id')
  }

  /** The run whose reply holds the result. */
  bindFinish(id: string, finishedRunId: string): void {
    insertRow(this.#database, 'group_task_origins', { taskId: id, finishedRunId }, 'ON CONFLICT (task_id) DO UPDATE SET finished_run_id = excluded.finished_run_id')
  }

  /** Whether tasks or executions that came of this one still work. */
  hasPendingChildren(id: string): boolean {
    return this.#sources.hasPendingChildren(id)
  }

  summary(query: GroupTaskSummaryQuery): GroupTaskSummary {
    return this.#sources.summary(query)
  }

  get #database() {
    return this.#store.database
  }

  #first(where: string, id: string): GroupTask | undefined {
    const row = this.#database.get<Row>(`SELECT ${taskColumns} FROM group_tasks WHERE ${where} LIMIT 1`, id)
    return row && this.#record(row)
  }

  #page(table: string, page: Page, filters: readonly Filter[], cursorFilters = filters): GroupTask[] {
    const query = { table, columns: taskColumns, timeColumn: 'created_at', page, filters, cursorFilters }
    // One transaction for the many small reads of a page makes each of them much cheaper.
    return this.#database.readTransaction(() => readPage<Row>(this.#database, query).map((row) => this.#record(row)))
  }

  #record({ modelOverride, ...row }: Row): GroupTask {
    return this.#sources.decorate({ ...storedSchema.parse(row), ...modelOverrideProjection(modelOverride) })
  }

  #owned(id: string, botId: string): GroupTask {
    const task = this.get(id)
    return task?.assigneeBotId === botId ? task : refuse('Wrong task owner')
  }

  #topicId(groupId: string): SqlValue {
    return this.#database.get<{ id: string | null }>(`SELECT ${mainTopicOf('?1')} AS id`, groupId)?.id ?? null
  }

  /** The open tasks of the current topic, newest first. */
  #openTitles(groupId: string, botId: string | null = null): { id: string; botId: string; title: string }[] {
    return this.#database.all(
      `SELECT id, assignee_bot_id AS botId, title FROM group_tasks INDEXED BY group_tasks_open
      WHERE group_id = ?1 AND status = 'open' AND topic_conversation_id = ${mainTopicOf('?1')}
        AND (?2 IS NULL OR assignee_bot_id = ?2)
      ORDER BY created_at DESC, id DESC`,
      groupId,
      botId,
    )
  }
}

const titleKey = (title: string): string => title.replaceAll(/[\s\p{P}]/gu, '')
