/*
 * Adds to a task where it came from, what it is doing now and its hand-off. The source is a stored
 * row, written once by one of the two bind methods, while the activity is never stored and is
 * worked out on each read. That takes several queries over runs, approvals, plan steps, given-out
 * tasks and background executions, whose answers are ranked so that a single state comes out. The
 * link between tasks is the reply of a run: tasks bound to the same reply were given out together,
 * and the run's own task is their parent.
 */
import * as z from 'zod'

import { cutText } from '#contract/common/text.ts'
import type { GroupTask, GroupTaskSummary, GroupTaskSummaryQuery } from '#contract/groups/task.ts'
import { AgentErrorCodeSchema } from '#contract/runs/errorCode.ts'

import { defined, parseJson } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { summarizeTasks, wokenByTool } from './groupTaskSummary.ts'

type Activity = NonNullable<GroupTask['activity']>
type Source = NonNullable<GroupTask['source']>
/**
 * Working out the activity needs no more of a task than this.
 */
type Task = Pick<GroupTask, 'id' | 'groupId' | 'assigneeBotId' | 'threadConversationId' | 'status'>

interface TaskRun {
  id: string
  status: string
  errorCode: string | null
  messageId: string | null
  /**
   * SQLite has no booleans, so this and the next field hold 0 or 1.
   */
  approvalPending: number
  /** The run goes on only with its group. */
  held: number
}

const maxReading = 300

/**
 * A run that waits or is being stopped still counts as started. The same text serves for the
 * status and for the sorting in #run, so the two can't drift apart.
 */
const isStarted = "status IN ('running', 'waiting', 'stopping')"

/**
 * Stands in for a task that was never bound, so that readers always get a source object.
 */
const unknownSource: Source = {
  kind: 'unknown',
  messageId: null,
  conversationId: null,
  batchMessageId: null,
  parentTaskId: null,
  createdAt: null,
  available: false,
}

/** How a reply records that its run stopped since nothing more could be taken out of its context. */
const contextFullPause = z.object({
  observation: z.literal('compaction_no_progress'),
  reads: z.string().optional().catch(undefined),
})

/** Where a task came from and what it is doing now, which is read each time from its runs and all that came of them. */
export class GroupTaskSourcesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /**
   * Every call runs the queries for source, activity and hand-off again. A task without a hand-off
   * gets no such key.
   */
  decorate(task: GroupTask): GroupTask {
    return defined({
      ...task,
      source: this.#source(task),
      activity: this.activity(task),
      handoff: this.#store.groupHandoffs.view(task.id),
    })
  }

  /** Binds a task to the coordinator's run that gave it out. Like `bindUser` it ignores what can't be the source. */
  bind(taskId: string, runId: string): void {
    // The joins are the check: unless the run has a reply, belongs to the task's group and creator
    // and took place in a topic of that group, the SELECT yields no row and nothing is written. ON
    // CONFLICT keeps the first binding. SQLite needs the WHERE before it, or it could take ON for
    // a join condition.
    this.#database.run(
      `INSERT INTO group_task_sources (task_id, kind, message_id, conversation_id, batch_message_id)
      SELECT task.id, 'coordinator', runs.message_id, runs.conversation_id, runs.message_id
      FROM group_tasks AS task
      JOIN runs ON runs.group_id = task.group_id AND runs.bot_id = task.created_by_bot_id AND runs.message_id IS NOT NULL
      JOIN conversations AS topic
        ON topic.id = runs.conversation_id AND topic.kind = 'group' AND topic.group_id = task.group_id
      WHERE task.id = ? AND runs.id = ? ON CONFLICT DO NOTHING`,
      taskId,
      runId,
    )
  }

  /** Binds a task to the person's message that asked for it. */
  bindUser(taskId: string, messageId: string): void {
    // The message has to be the person's and lie in the task's own topic. The kind 'user' also
    // keeps such a task out of hasPendingAssignments, which follows coordinator bindings only.
    this.#database.run(
      `INSERT INTO group_task_sources (task_id, kind, message_id, conversation_id, batch_message_id)
      SELECT task.id, 'user', messages.id, messages.conversation_id, messages.id
      FROM group_tasks AS task
      JOIN messages ON messages.conversation_id = task.topic_conversation_id AND messages.role = 'user'
      WHERE task.id = ? AND messages.id = ? ON CONFLICT DO NOTHING`,
      taskId,
      messageId,
    )
  }

  /**
   * The first condition that holds decides, so the order of these lines is the ranking: a woken
   * bot, the person, a running run, given-out tasks, background executions, and only then how the
   * last run ended. Moving a line changes what is shown when several hold at once.
   */
  activity(task: Task): Activity {
    const { id, status } = task
    const waitingForBotId = this.#wokenBot(task)
    if (waitingForBotId !== undefined) return { state: 'waiting', waitingForBotId }
    const run = this.#run(task)
    if (run?.approvalPending) return { state: 'waiting', waitingForUser: true }
    if (run?.status === 'running') return { state: 'running' }
    if (this.hasPendingAssignments(id)) return { state: 'waiting', waitingForTasks: true }
    if (this.#hasPendingExecutions(task)) return { state: 'waiting', waitingForChildren: true }
    if (!run) return { state: 'open' }
    // Held is tested before queued and failed, so an automatic run of a paused group reads as
    // paused, whichever of the two it was.
    if (run.status === 'aborted' || run.held) return { state: 'paused' }
    if (run.status === 'queued') return { state: 'waiting' }

    const isOpen = status === 'open'
    if (run.status === 'error') {
      // A full context isn't shown as a failure while the task is open, because the task can still
      // be carried on. Once it is closed, the same code falls through to the error below.
      if (isOpen && run.errorCode === 'context_too_large') return this.contextFullStop(id)
      // A code that the contract doesn't know, such as 'odd', or a missing one becomes 'internal',
      // so an old or strange row can't break the reading of a task.
      const code = AgentErrorCodeSchema.catch('internal').parse(run.errorCode)
      return { state: 'error', failure: { runId: run.id, code } }
    }
    return isOpen ? this.contextFull(id, run.messageId) : { state: 'open' }
  }

  /** What an open task does whose last run finished with this reply. */
  contextFull(taskId: string, messageId: string | null): Activity {
    // The -> operator gives JSON text, which is why the value is parsed afterwards. A null message
    // id equals nothing in SQL and finds no row.
    const row = this.#database.get<{ pause: string | null }>(
      "SELECT usage -> '$.executionPause' AS pause FROM messages WHERE id = ?",
      messageId,
    )
    // A pause with any other observation doesn't fit the schema and leaves the task plainly open.
    const { data } = contextFullPause.safeParse(parseJson(row?.pause))
    return data ? this.contextFullStop(taskId, data.reads) : { state: 'open' }
  }

  contextFullStop(taskId: string, reading?: string): Activity {
    // Several plans' steps may be blocked on one task, and the lowest rowid picks the same one
    // each time.
    const step = this.#database.get<{ workflowRunId: string; stepId: string }>(
      `SELECT workflow_run_id AS workflowRunId, step_id AS stepId FROM group_workflow_steps
      WHERE task_id = ? AND status = 'blocked' ORDER BY rowid LIMIT 1`,
      taskId,
    )
    // Without a reading this is undefined or an empty string, and spreading either adds no key.
    // The same goes for a missing step.
    const read = reading && { reading: cutText(reading, maxReading) }
    return { state: 'open', stop: { code: 'context_full', ...read, ...step } }
  }

  /** Whether a task that was given out during this one is still open. */
  hasPendingAssignments(taskId: string): boolean {
    // Goes from the task's runs to their replies, and from there to the tasks bound to those
    // replies. A given task counts only if it is open, lies in the same topic and was created by
    // the bot whose run it was. INDEXED BY makes SQLite refuse the query when runs_task is
    // missing, so the index can't be dropped or renamed alone.
    const row = this.#database.get(
      `SELECT 1 FROM group_tasks AS task
      JOIN runs INDEXED BY runs_task ON runs.task_id = task.id AND runs.group_id = task.group_id
      JOIN group_task_sources AS source ON source.batch_message_id = runs.message_id AND source.kind = 'coordinator'
      JOIN group_tasks AS given ON given.id = source.task_id AND given.status = 'open' AND given.id <> task.id
        AND given.created_by_bot_id = runs.bot_id AND given.topic_conversation_id = task.topic_conversation_id
      WHERE task.id = ? LIMIT 1`,
      taskId,
    )
    return row !== undefined
  }

  /** Whether something that the assignee started in the background for this task still works. */
  hasPendingExecutions(taskId: string): boolean {
    // Loads the few fields that the private check needs, for callers that hold only an id. An
    // unknown task has nothing pending.
    const task = this.#database.get<Omit<Task, 'status'>>(
      `SELECT id, group_id AS groupId, assignee_bot_id AS assigneeBotId, thread_conversation_id AS threadConversationId
      FROM group_tasks WHERE id = ?`,
      taskId,
    )
    return task !== undefined && this.#hasPendingExecutions(task)
  }

  /**
   * Covers both kinds of work that a task can set off. The second query runs only if the first
   * finds nothing.
   */
  hasPendingChildren(taskId: string): boolean {
    return this.hasPendingAssignments(taskId) || this.hasPendingExecutions(taskId)
  }

  summary(query: GroupTaskSummaryQuery): GroupTaskSummary {
    return summarizeTasks(this.#database, query)
  }

  get #database() {
    return this.#store.database
  }

  #source({ id, groupId, createdByBotId }: GroupTask): Source {
    // The numbered parameters let one value serve in several places. createdAt stays null when the
    // message is gone or no longer lies in a topic of this group. The parent is the task in whose
    // run the batch message was written, and is null if that run belonged to no task or to this
    // very one.
    const row = this.#database.get<Omit<Source, 'available'>>(
      `SELECT source.kind, source.message_id AS messageId, source.conversation_id AS conversationId,
        batch_message_id AS batchMessageId,
        (SELECT messages.created_at FROM messages JOIN conversations AS topic ON topic.id = messages.conversation_id
          WHERE messages.id = source.message_id AND topic.id = source.conversation_id AND topic.group_id = ?2
        ) AS createdAt,
        (SELECT parent.id FROM runs INDEXED BY runs_message
          JOIN group_tasks AS parent ON parent.id = runs.task_id AND parent.group_id = ?2 AND parent.id <> ?1
          WHERE runs.message_id = batch_message_id AND runs.group_id = ?2 AND runs.bot_id = ?3
          ORDER BY runs.created_at, runs.id LIMIT 1
        ) AS parentTaskId
      FROM group_task_sources AS source WHERE source.task_id = ?1`,
      id,
      groupId,
      createdByBotId,
    )
    // The time of creation doubles as proof that the message can still be reached.
    return row ? { ...row, available: row.createdAt !== null } : unknownSource
  }

  /** The member that a run of the task asked for help last. */
  #wokenBot({ id, groupId }: Task): string | undefined {
    // Few runs are ever unfinished at once, however many a task has had.
    return this.#database.get<{ botId: string }>(
      `SELECT woken.bot_id AS botId FROM runs AS woken INDEXED BY runs_unfinished
      JOIN runs AS parent ON parent.id = woken.parent_run_id AND parent.task_id = ?
      WHERE woken.status IN ('queued', 'running', 'waiting', 'stopping') AND woken.group_id = ?
        AND ${wokenByTool('woken')}
      ORDER BY woken.created_at DESC, woken.id DESC LIMIT 1`,
      id,
      groupId,
    )?.botId
  }

  /** The run that tells how the task stands. */
  #run({ id, groupId }: Task): TaskRun | undefined {
    // Comparisons give 1 or 0 in SQLite, so DESC puts started runs first, then queued ones, then
    // the newest. With a finished, a queued and a later failed run, the queued one is returned.
    // Held needs an automatic run and either a paused group or a cycle at its limit.
    return this.#database.get<TaskRun>(
      `SELECT id, CASE WHEN ${isStarted} THEN 'running' ELSE status END AS status,
        error_code AS errorCode, message_id AS messageId,
        EXISTS (SELECT 1 FROM approvals WHERE run_id = runs.id AND approvals.status = 'pending') AS approvalPending,
        automatic = 1 AND (
          EXISTS (SELECT 1 FROM groups WHERE groups.id = runs.group_id AND paused = 1)
          OR EXISTS (SELECT 1 FROM group_cycles AS cycle WHERE cycle.group_id = runs.group_id AND limited = 1)) AS held
      FROM runs INDEXED BY runs_task WHERE task_id = ? AND group_id = ?
      ORDER BY ${isStarted} DESC, status = 'queued' DESC, created_at DESC, id DESC LIMIT 1`,
      id,
      groupId,
    )
  }

  #hasPendingExecutions({ id, groupId, assigneeBotId, threadConversationId }: Omit<Task, 'status'>): boolean {
    // An execution is matched by the task it names or by the task's thread, so one started from
    // that thread counts even if it names no task. Bot and group must fit in both cases, and
    // archived or deleted ones are passed over.
    const row = this.#database.get(
      `SELECT 1 FROM task_instances
      WHERE bot_id = ? AND status IN ('queued', 'running', 'stopping') AND deleted_at IS NULL AND archived_at IS NULL
        AND authority_json ->> '$.source.groupId' = ?
        AND (authority_json ->> '$.source.taskId' = ? OR source_conversation_id = ?) LIMIT 1`,
      assigneeBotId,
      groupId,
      id,
      threadConversationId,
    )
    return row !== undefined
  }
}
