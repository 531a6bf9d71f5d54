import * as z from 'zod'

import {
  type GroupTaskHandoff,
  type HandoffPipeline,
  HandoffPipelineSchema,
  type HandoffResult,
  HandoffResultSchema,
  type HandoffSpec,
  HandoffSpecSchema,
  type HandoffState,
  HandoffStateSchema,
} from '#contract/groups/handoff.ts'

import { limited } from '../base/page.ts'
import { columns, defined, insertRow, json, now, parseJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

const handoffSchema = z.strictObject({
  taskId: z.string(),
  spec: HandoffSpecSchema,
  /** The workflow that the member runs. */
  pipeline: HandoffPipelineSchema.nullable(),
  baseFolder: z.string().nullable(),
  /** The task that this one sends back. */
  returnOf: z.string().nullable(),
  state: HandoffStateSchema,
  /** The program's check of what was delivered. */
  result: HandoffResultSchema.nullable(),
  /** The coordinator's run that signs the delivery off. */
  wakeRunId: z.string().nullable(),
})
export type Handoff = z.infer<typeof handoffSchema>

export interface NewHandoff {
  taskId: string
  spec: HandoffSpec
  pipeline?: HandoffPipeline
  baseFolder: string | null
  returnOf?: string
}

const handoffColumns = columns(...handoffSchema.keyof().options)

const maxOfStep = 50

/** What the coordinator expects from a task, and whether the delivery met it. */
export class GroupHandoffsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(taskId: string): Handoff | undefined {
    return this.#first('task_id = ?', taskId)
  }

  byWakeRun(runId: string): Handoff | undefined {
    return this.#first('wake_run_id = ?', runId)
  }

  /** The tasks of every attempt at a plan's step, the first one first. */
  forWorkflowStep(workflowRunId: string, stepId: string, limit = 20): string[] {
    const rows = this.#database.all<{ taskId: string }>(
      `SELECT task_id AS taskId FROM group_task_handoffs
      WHERE json_extract(spec, '$.workflowStep.workflowRunId') = ? AND json_extract(spec, '$.workflowStep.stepId') = ?
      ORDER BY created_at, task_id LIMIT ?`,
      workflowRunId,
      stepId,
      limited(limit, maxOfStep),
    )
    return rows.map(({ taskId }) => taskId)
  }

  create({ taskId, spec, pipeline, baseFolder, returnOf }: NewHandoff): void {
    insertRow(this.#database, 'group_task_handoffs', {
      taskId,
      spec: JSON.stringify(HandoffSpecSchema.parse(spec)),
      pipeline: json(HandoffPipelineSchema.optional().parse(pipeline)),
      baseFolder,
      returnOf,
      state: 'pending',
      createdAt: now(),
    })
  }

  /** The first result stays, since it is the one that was acted on. */
  setResult(taskId: string, result: HandoffResult): void {
    const text = JSON.stringify(HandoffResultSchema.parse(result))
    this.#database.run('UPDATE group_task_handoffs SET result = ? WHERE task_id = ? AND result IS NULL', text, taskId)
  }

  setState(taskId: string, state: HandoffState, wakeRunId?: string): void {
    const sql = 'UPDATE group_task_handoffs SET state = ?, wake_run_id = coalesce(?, wake_run_id) WHERE task_id = ?'
    this.#database.run(sql, HandoffStateSchema.parse(state), wakeRunId ?? null, taskId)
  }

  /** The person took the delivery as it is. */
  confirmByUser(taskId: string): void {
    this.#database.run(
      "UPDATE group_task_handoffs SET result = json_set(result, '$.userResolved', json('true')) WHERE task_id = ?",
      taskId,
    )
  }

  /** The hand-off as its task shows it. */
  view(taskId: string): GroupTaskHandoff | undefined {
    const handoff = this.get(taskId)
    if (!handoff) return undefined
    const { spec, state, returnOf, result } = handoff
    return defined({
      workflow: spec.workflow?.name ?? null,
      files: spec.files,
      form: spec.form,
      condition: spec.condition,
      acceptance: spec.acceptance.map(({ id, text = null }) => ({ id, text })),
      state,
      userConfirmed: result?.userResolved || this.#isAccepted(taskId) || undefined,
      returnOf,
      items: result?.items ?? [],
      artifacts: result?.artifacts ?? [],
    })
  }

  get #database() {
    return this.#store.database
  }

  #first(where: string, id: string): Handoff | undefined {
    const row = this.#database.get<Row>(`SELECT ${handoffColumns} FROM group_task_handoffs WHERE ${where} LIMIT 1`, id)
    if (!row) return undefined
    const { spec, pipeline, result } = row
    return handoffSchema.parse({
      ...row,
      spec: parseJson(spec),
      pipeline: parseJson(pipeline) ?? null,
      result: parseJson(result) ?? null,
    })
  }

  /** Whether the person accepted the plan's step that the task worked on. */
  #isAccepted(taskId: string): boolean {
    const row = this.#database.get(
      `SELECT 1 FROM group_workflow_steps AS step JOIN messages ON messages.id = step.decision_message_id
      WHERE step.task_id = ? AND step.status = 'passed'
        AND messages.usage ->> '$.groupWorkflowDecision.state' = 'resolved'
        AND messages.usage ->> '$.groupWorkflowDecision.resolution' = 'accept'`,
      taskId,
    )
    return row !== undefined
  }
}
