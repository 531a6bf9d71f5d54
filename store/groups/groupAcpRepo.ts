import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import { MAX_PATH_LENGTH } from '#contract/common/path.ts'
import { GroupPlanConclusionSchema } from '#contract/groups/workflow.ts'
import { GroupExecutionReceiptSchema } from '#contract/receipts/receipt.ts'

import type { SqlValue } from '../base/database.ts'
import { parseJson } from '../base/rows.ts'
import { hasPlanEvent } from '../plans/planMessages.ts'
import { readSetting, writeSetting, writeSettingOnce } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'

const identity = z.string().min(1).check(maxLength(100))

/** The folders that an editor bound to a topic, each with what tells it from another that takes its path. */
const rootsSchema = z
  .array(
    z.strictObject({ id: IdSchema, path: z.string().min(1).check(maxLength(MAX_PATH_LENGTH)), device: identity, inode: identity }),
  )
  .min(1)
  .max(21)
export type AcpRoots = z.infer<typeof rootsSchema>

/** One more than a snapshot can carry, so that the caller sees when a turn outgrew it. */
const maxRuns = 513
const maxWorkflows = 129

const rootsKey = (topicId: string): string => `acp-group-roots:${topicId}`
const previousKey = (topicId: string): string => `acp-group-previous:${topicId}`
const stopKey = (runId: string): string => `acp-group-stop:${runId}`

/** What an editor that drives a group's topic needs to know of the work that its prompt started there. */
export class GroupAcpRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  roots(topicId: string): AcpRoots | undefined {
    return rootsSchema.safeParse(jsonOrNothing(readSetting(this.#database, rootsKey(topicId)))).data
  }

  setRoots(topicId: string, roots: AcpRoots): void {
    writeSetting(this.#database, rootsKey(topicId), JSON.stringify(rootsSchema.parse(roots)))
  }

  /** The topic that this one goes on from. */
  previousTopic(topicId: string): string | undefined {
    return readSetting(this.#database, previousKey(topicId))
  }

  /** The first value stays. */
  setPreviousTopic(topicId: string, previousId: string): void {
    writeSettingOnce(this.#database, previousKey(topicId), previousId)
  }

  /** The runs of a cycle in the topic and its threads. */
  runIds(groupId: string, topicId: string, cycleId: string): string[] {
    return this.#ids(
      `SELECT id FROM runs WHERE group_id = ? AND cycle_id = ?
        AND EXISTS (
          SELECT 1 FROM conversations AS topic WHERE topic.id = runs.conversation_id AND ? IN (topic.id, topic.thread_of))
      ORDER BY rowid LIMIT ${maxRuns}`,
      groupId,
      cycleId,
      topicId,
    )
  }

  /** What runs in the background for a root run. */
  executionTasks(
    rootRunId: string,
  ): { id: string; botId: string; conversationId: string | null; runId: string | null; status: string }[] {
    return this.#database.all(
      `SELECT id, bot_id AS botId, source_conversation_id AS conversationId, run_id AS runId, status
      FROM task_instances WHERE root_run_id = ? AND deleted_at IS NULL ORDER BY id LIMIT ${maxRuns}`,
      rootRunId,
    )
  }

  /** The tasks that a cycle began or worked on in the topic's threads. */
  tasks(groupId: string, topicId: string, cycleId: string): { id: string; botId: string; status: string }[] {
    return this.#database.all(
      `SELECT id, assignee_bot_id AS botId, status FROM (
        SELECT task_id FROM group_task_origins WHERE cycle_id = ?3
        UNION SELECT task_id FROM runs WHERE group_id = ?1 AND cycle_id = ?3
      ) CROSS JOIN group_tasks ON id = task_id
      WHERE group_id = ?1 AND topic_conversation_id = ?2
      ORDER BY id LIMIT ${maxRuns}`,
      groupId,
      topicId,
      cycleId,
    )
  }

  /** The plans that a cycle carried out for messages of the topic. */
  workflowIds(groupId: string, topicId: string, cycleId: string): string[] {
    return this.#ids(
      `SELECT id FROM group_workflow_runs AS run WHERE group_id = ? AND cycle_id = ?
        AND EXISTS (SELECT 1 FROM messages WHERE messages.id = run.source_message_id AND conversation_id = ?)
      ORDER BY rowid LIMIT ${maxWorkflows}`,
      groupId,
      cycleId,
      topicId,
    )
  }

  /** Whether a member did all of the work alone: its run ended well, and so did the task that the person asked for. */
  completion(runId: string): boolean {
    const row = this.#database.get<{ execution: string | null }>(
      `SELECT messages.usage -> '$.groupExecution' AS execution FROM runs JOIN messages ON messages.id = runs.message_id
      WHERE runs.id = ? AND runs.status = 'done' AND (runs.task_id IS NULL OR EXISTS (
        SELECT 1 FROM group_tasks AS task JOIN group_task_sources AS source ON source.task_id = task.id
        WHERE task.id = runs.task_id AND task.status = 'done'
          AND task.group_id = runs.group_id AND task.assignee_bot_id = runs.bot_id AND source.kind = 'user'
          AND source.message_id = runs.user_message_id AND source.conversation_id = runs.conversation_id))`,
      runId,
    )
    const { data } = GroupExecutionReceiptSchema.safeParse(parseJson(row?.execution))
    return data?.kind === 'solo' && data.completed !== false
  }

  /** How the coordinator concluded a plan; "unknown" when what it said can't be read or is of another cycle. */
  planConclusion(
    topicId: string,
    workflowRunId: string,
    cycleId: string,
  ): 'completed' | 'incomplete' | 'unknown' | undefined {
    const row = this.#database.get<{ conclusion: string }>(
      `SELECT usage -> '$.groupPlanConclusion' AS conclusion FROM messages
      WHERE conversation_id = ?1 AND status = 'done' AND ${hasPlanEvent}
        AND usage ->> '$.groupPlanConclusion.workflowRunId' = ?2
        AND bot_id = (SELECT coordinator_bot_id FROM group_workflow_runs WHERE id = ?2)
      ORDER BY rowid DESC LIMIT 1`,
      topicId,
      workflowRunId,
    )
    if (!row) return undefined
    const { data } = GroupPlanConclusionSchema.safeParse(parseJson(row.conclusion))
    return data?.cycleId === cycleId ? data.outcome : 'unknown'
  }

  /** Whether a message tells that the plan is done. */
  planPublished(topicId: string, workflowRunId: string): boolean {
    return this.#exists(
      `messages WHERE conversation_id = ? AND status = 'done' AND ${hasPlanEvent}
        AND usage ->> '$.groupPlanDone.workflowRunId' = ?`,
      topicId,
      workflowRunId,
    )
  }

  approvalPending(runId: string): boolean {
    return this.#exists("approvals WHERE run_id = ? AND status = 'pending'", runId)
  }

  backgroundActive(runId: string): boolean {
    return this.#exists("background_commands WHERE run_id = ? AND status = 'running'", runId)
  }

  stopped(runId: string): boolean {
    return readSetting(this.#database, stopKey(runId)) !== undefined
  }

  /** Marks the turn that the run belongs to as stopped, for good. */
  stop(runId: string): void {
    writeSettingOnce(this.#database, stopKey(runId), 'true')
  }

  get #database() {
    return this.#store.database
  }

  #ids(sql: string, ...values: SqlValue[]): string[] {
    return this.#database.all<{ id: string }>(sql, ...values).map(({ id }) => id)
  }

  #exists(from: string, ...values: SqlValue[]): boolean {
    return this.#database.get(`SELECT 1 FROM ${from} LIMIT 1`, ...values) !== undefined
  }
}

function jsonOrNothing(text: string | undefined): unknown {
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}
