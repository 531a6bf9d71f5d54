import * as z from 'zod'

import { countSchema, IdSchema } from '#contract/common/id.ts'
import { datetime } from '#contract/common/time.ts'
import { GroupExecutionPlanSchema } from '#contract/groups/executionPlan.ts'
import { GroupPlanChoiceSchema, GroupPlanStepProgressSchema, GroupPlanStopReasonSchema } from '#contract/groups/planProgress.ts'
import { GroupWorkflowRunStatusSchema } from '#contract/groups/workflow.ts'

import type { SqlValue } from '../base/database.ts'
import { columns, insertRow, now, parseJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** How far one step has come, as the pages see it, and what the next attempt builds on. */
const stepSchema = GroupPlanStepProgressSchema.omit({ executionRunId: true }).extend({
  ownerBotId: IdSchema,
  /** The latest attempt, and the run that works on it. */
  taskId: IdSchema.nullable(),
  runId: IdSchema.nullable(),
  /** The working copy in which it works beside others. */
  worktreeId: IdSchema.optional(),
  /** How often it was sent back since its checks failed, and how often it may be. */
  repairs: countSchema,
  maxFixRounds: countSchema,
  /** What a review found in its work, which this attempt is to mend. */
  findings: z.array(z.string()).optional(),
  /** Of a review: how often its findings were mended, and whether the person left that out the last time. */
  reviewRounds: countSchema.optional(),
  isFixSkipped: z.literal(true).optional(),
  /** The message in which the person is asked about it. */
  decisionMessageId: IdSchema.nullable(),
})
export type WorkflowStep = z.infer<typeof stepSchema>

const stateSchema = GroupExecutionPlanSchema.extend({
  /** Where the plan was made, and where its end is told. */
  topicId: IdSchema,
  /** What the person had asked for. */
  goal: z.string().nullable(),
  progress: z.strictObject({ stoppedReason: GroupPlanStopReasonSchema, hold: GroupPlanChoiceSchema.optional() }),
  /** The message in which the person is asked about the whole. */
  manualReviewMessageId: IdSchema.optional(),
  /** The person wants the rest as it comes: what a review finds is not mended any more. */
  takesFindings: z.literal(true).optional(),
  steps: z.array(stepSchema),
})
const rowSchema = z.strictObject({
  id: IdSchema,
  groupId: IdSchema,
  cycleId: IdSchema,
  coordinatorBotId: IdSchema,
  /** The message that the plan answers. */
  sourceMessageId: IdSchema.nullable(),
  budgetRootRunId: IdSchema,
  status: GroupWorkflowRunStatusSchema,
  finishedAt: datetime.nullable(),
})
export type GroupWorkflow = z.infer<typeof rowSchema> & z.infer<typeof stateSchema>

const rowColumns = columns(...rowSchema.keyof().options)
const live = "status IN ('running', 'waiting')"

/** The plans that groups carry out, each under the id of its card, with all that is known of their steps. */
export class GroupWorkflowsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): GroupWorkflow | undefined {
    return this.#all('WHERE id = ?', id)[0]
  }

  /** Those that have not come to their end, of one group or of all. */
  live(groupId?: string): GroupWorkflow[] {
    return groupId === undefined ? this.#all(`WHERE ${live} ORDER BY rowid`) : this.#all(`WHERE ${live} AND group_id = ? ORDER BY rowid`, groupId)
  }

  /** The one that runs in the place of a plan by now, or the plan itself. */
  latest(id: string): GroupWorkflow | undefined {
    const replaced = this.get(id)
    if (replaced?.status !== 'cancelled') return replaced
    const { groupId, cycleId, budgetRootRunId } = replaced
    return this.#all('WHERE group_id = ? AND cycle_id = ? AND budget_root_run_id = ? ORDER BY rowid DESC LIMIT 1', groupId, cycleId, budgetRootRunId)[0]
  }

  save(workflow: GroupWorkflow): void {
    const { database } = this.#store
    const at = now()
    const row = rowSchema.strip().parse(workflow)
    const state = stateSchema.strip().parse(workflow)
    database.transaction(() => {
      insertRow(
        database,
        'group_workflow_runs',
        { ...row, workflowJson: JSON.stringify(state), createdAt: at, updatedAt: at },
        `ON CONFLICT (id) DO UPDATE SET status = excluded.status, workflow_json = excluded.workflow_json, version = version + 1,
          updated_at = excluded.updated_at, finished_at = excluded.finished_at`,
      )
      // What the inbox, the tasks and the hand-offs ask for stands in columns, too.
      for (const { stepId, taskId, status, decisionMessageId } of workflow.steps) {
        insertRow(
          database,
          'group_workflow_steps',
          { workflowRunId: workflow.id, stepId, taskId, status, decisionMessageId },
          `ON CONFLICT (workflow_run_id, step_id) DO UPDATE SET task_id = excluded.task_id, status = excluded.status,
            decision_message_id = excluded.decision_message_id`,
        )
      }
    })
  }

  #all(rest: string, ...values: SqlValue[]): GroupWorkflow[] {
    const sql = `SELECT ${rowColumns}, workflow_json AS state FROM group_workflow_runs ${rest}`
    return this.#store.database.all<Row>(sql, ...values).map(({ state, ...row }) => ({ ...rowSchema.parse(row), ...stateSchema.parse(parseJson(state)) }))
  }
}
