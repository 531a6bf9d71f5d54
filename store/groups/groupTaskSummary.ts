/*
 * Builds a group's task summary with a few SQL queries. The open and closed counts cover the
 * group's main topic and are always read; the rest is worked out only when message ids are given.
 * For those, tasks are counted per message, a plan's step count replaces the task count where
 * there is one, and the runs woken by tool calls are listed. The queries for messages name their
 * index with INDEXED BY, so SQLite refuses them if that index is dropped or renamed.
 */
import type { GroupTaskSummary, GroupTaskSummaryQuery } from '#contract/groups/task.ts'

import type { Database } from '../base/database.ts'
import { mainTopicOf } from '../topics/mainTopic.ts'

type Batch = GroupTaskSummary['batches'][number]

/**
 * The limit covers all messages of one query together, not each of them. As the rows are sorted by
 * creation time, the oldest are kept.
 */
const maxCollaborations = 200

/** A run that another run's tool call woke: one member asked another for help. */
export const wokenByTool = (run: string): string =>
  `${run}.kind = 'wake' AND substr(${run}.trigger_key, 1, 5) = 'tool:'`

/** How many tasks a group's current topic has, and what came of some of its messages. */
export function summarizeTasks(
  database: Database,
  { groupId, origin, messageIds = [] }: GroupTaskSummaryQuery,
): GroupTaskSummary {
  // Tasks closed by a plain reply have quiet_at set and are in neither count. A null origin
  // switches its filter off; with an origin given, a task without a source row compares as NULL
  // and drops out. An aggregate without GROUP BY yields one row even for no tasks, so an empty
  // topic gives two zeros.
  const counts = database.get<{ openCount: number; closedCount: number }>(
    `SELECT count(*) FILTER (WHERE status = 'open') AS openCount, count(*) FILTER (WHERE status <> 'open') AS closedCount
    FROM group_tasks AS task
    WHERE topic_conversation_id = ${mainTopicOf('?1')} AND quiet_at IS NULL
      AND (?2 IS NULL OR ?2 = (SELECT kind FROM group_task_sources WHERE task_id = task.id))`,
    groupId,
    origin ?? null,
  ) ?? { openCount: 0, closedCount: 0 }
  if (messageIds.length === 0) return { ...counts, batches: [], collaborations: [] }

  // One JSON array carries any number of ids in a single bound parameter, and json_each unpacks it
  // inside an IN, where duplicates have no effect.
  const messages = JSON.stringify(messageIds)
  // There is one row per plan, ordered by rowid, and a Map keeps the last value set for a key. So
  // with two plans for one message the later one wins; without that ORDER BY the choice would be
  // arbitrary.
  const plans = new Map(planBatches(database, groupId, messages).map((batch) => [batch.messageId, batch]))
  // The task batches decide which messages appear, and plans only replace their numbers. A message
  // with 1 task and a plan of 3 steps, 2 of them passed or skipped, gives count 3 and done 2. A
  // plan without steps joins to no row, so the task count stays.
  const batches = taskBatches(database, groupId, messages).map((batch) => plans.get(batch.messageId) ?? batch)
  return { ...counts, batches, collaborations: collaborations(database, groupId, messages) }
}

/** A task is done when nothing works on it any more. One that a retry of its step replaced doesn't count. */
const taskBatches = (database: Database, groupId: string, messages: string): Batch[] =>
  database.all<Batch>(
    `SELECT batch_message_id AS messageId, count(*) AS count, count(*) FILTER (
      WHERE task.status = 'done'
        AND NOT EXISTS (
          SELECT 1 FROM runs WHERE task_id = task.id AND runs.status IN ('queued', 'running', 'waiting', 'stopping'))
        AND NOT EXISTS (
          SELECT 1 FROM group_workflow_steps AS step WHERE task_id = task.id AND step.status NOT IN ('passed', 'skipped'))
    ) AS done
    FROM group_task_sources AS source INDEXED BY group_task_sources_batch
    JOIN group_tasks AS task ON task.id = source.task_id
    WHERE batch_message_id IN (SELECT value FROM json_each(?)) AND task.group_id = ? AND task.quiet_at IS NULL
      AND NOT (task.status = 'cancelled' AND EXISTS (
        SELECT 1 FROM group_task_handoffs AS handoff
        JOIN group_workflow_steps AS step ON step.workflow_run_id = handoff.spec ->> '$.workflowStep.workflowRunId'
          AND step.step_id = handoff.spec ->> '$.workflowStep.stepId'
        WHERE handoff.task_id = task.id AND step.task_id <> task.id))
    GROUP BY batch_message_id`,
    messages,
    groupId,
  )

/**
 * The steps of the plans that messages led to, a later plan after an earlier one. A cancelled plan counts as the newest
 * that replaced it.
 */
const planBatches = (database: Database, groupId: string, messages: string): Batch[] =>
  database.all<Batch>(
    `SELECT plan.source_message_id AS messageId, count(*) AS count,
      count(*) FILTER (WHERE step.status IN ('passed', 'skipped')) AS done
    FROM group_workflow_runs AS plan INDEXED BY group_workflow_runs_source
    JOIN group_workflow_steps AS step ON step.workflow_run_id = CASE plan.status
      WHEN 'cancelled' THEN (
        SELECT newest.id FROM group_workflow_runs AS newest
        WHERE newest.group_id = plan.group_id AND newest.cycle_id = plan.cycle_id AND ${isDynamic('newest')}
          AND newest.budget_root_run_id IS plan.budget_root_run_id
        ORDER BY newest.rowid DESC LIMIT 1)
      ELSE plan.id END
    WHERE plan.source_message_id IN (SELECT value FROM json_each(?)) AND plan.group_id = ? AND ${isDynamic('plan')}
    GROUP BY plan.rowid ORDER BY plan.rowid`,
    messages,
    groupId,
  )

/**
 * The alias is pasted into the SQL text, so it has to be a fixed name from the code, such as
 * 'plan' or 'newest'. A plan without this path gives NULL and doesn't match.
 */
const isDynamic = (run: string): string => `${run}.workflow_json ->> '$.source.kind' = 'dynamic'`

/**
 * Goes one level down: from the runs of a message to the runs they woke in the same group, not to
 * what those woke in turn. The thread is given only if the woken run's task exists in that group;
 * otherwise the CASE has no ELSE and yields null. Waiting and stopping are reported as running,
 * and other statuses pass through unchanged.
 */
const collaborations = (database: Database, groupId: string, messages: string): GroupTaskSummary['collaborations'] =>
  database.all<GroupTaskSummary['collaborations'][number]>(
    `SELECT parent.message_id AS messageId, woken.bot_id AS targetBotId, woken.id AS runId,
      CASE WHEN EXISTS (SELECT 1 FROM group_tasks AS task WHERE id = woken.task_id AND task.group_id = woken.group_id)
        THEN woken.conversation_id END AS threadId,
      CASE WHEN woken.status IN ('waiting', 'stopping') THEN 'running' ELSE woken.status END AS status
    FROM runs AS parent INDEXED BY runs_message
    JOIN runs AS woken INDEXED BY runs_parent ON woken.parent_run_id = parent.id AND woken.group_id = parent.group_id
    WHERE parent.message_id IN (SELECT value FROM json_each(?)) AND parent.group_id = ? AND ${wokenByTool('woken')}
    ORDER BY woken.created_at, woken.id LIMIT ?`,
    messages,
    groupId,
    maxCollaborations,
  )
