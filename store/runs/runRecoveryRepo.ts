import * as z from 'zod'

import { maxLength } from '#contract/common/maxLength.ts'
import type { Run } from '#contract/runs/run.ts'
import { WorkflowBudgetSchema } from '#contract/skills/delivery.ts'

import { limited } from '../base/page.ts'
import { columns, insertRow, json, now, readJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { KEPT_QUEUED, parseRun, runColumns, unfinished } from './runRow.ts'

const name = z.string().check(maxLength(200))
const value = z.string().check(maxLength(16_000))
const folder = z.string().min(1).check(maxLength(4096))

/** A run of a workflow skill: what it works on, and within which bounds. */
export const RunWorkflowSchema = z.strictObject({
  skillId: z.string().min(1).check(maxLength(200)),
  version: z.int().positive().nullable(),
  params: z.array(z.strictObject({ name, value })).max(100),
  inputs: z.array(z.strictObject({ name, kind: z.enum(['folder', 'file', 'text']), value })).max(100),
  /** Where this period's results go, once that is decided. */
  folder: folder.optional(),
  /** Where the last period's results lie. */
  previous: z.strictObject({ folder, files: z.array(z.string().check(maxLength(1024))).max(20) }).optional(),
  previousFromLedger: z.boolean().optional(),
  /** What the run started with; a resumed run never gets more. */
  budget: WorkflowBudgetSchema.nullable(),
})
export type RunWorkflow = z.infer<typeof RunWorkflowSchema>

export interface RunRecovery {
  runId: string
  /** The run whose budget and tool journal a resumed run shares. */
  rootRunId: string | null
  resumedFrom: string | null
  /** Null also when what is stored can't be read: recovery then refuses instead of guessing. */
  workflow: RunWorkflow | null
}

const maxRecentRuns = 200
const maxCosts = 20
/** As many as the engine's queue holds. */
const maxQueued = 128

/** What a run needs to be resumed and its row doesn't hold. */
export class RunRecoveryRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(runId: string): RunRecovery | undefined {
    const row = this.#database.get<Omit<RunRecovery, 'workflow'> & { workflowJson: string | null }>(
      `SELECT ${columns('runId', 'rootRunId', 'resumedFrom', 'workflowJson')} FROM run_recovery WHERE run_id = ?`,
      runId,
    )
    if (!row) return undefined
    const { workflowJson, ...recovery } = row
    return { ...recovery, workflow: readJson(RunWorkflowSchema, workflowJson) ?? null }
  }

  /** Only a resumed run has another root than itself. */
  root(runId: string): string | undefined {
    return this.get(runId)?.rootRunId ?? undefined
  }

  record(runId: string, recovery: { rootRunId?: string; resumedFrom?: string; workflow?: RunWorkflow }): void {
    const { rootRunId, resumedFrom, workflow } = recovery
    const workflowJson = json(RunWorkflowSchema.optional().parse(workflow))
    const at = now()
    insertRow(this.#database, 'run_recovery', { runId, rootRunId, resumedFrom, workflowJson, createdAt: at, updatedAt: at })
  }

  /** Remembers the folders that were chosen when the run started, so that a resumed run writes into the same ones. */
  place(runId: string, folders: Pick<RunWorkflow, 'previous'> & { folder: string }): void {
    const workflow = this.get(runId)?.workflow
    if (!workflow) return
    const { folder, previous = workflow.previous } = folders
    const workflowJson = json(RunWorkflowSchema.parse({ ...workflow, folder, previous }))
    this.#database.run('UPDATE run_recovery SET workflow_json = ?, updated_at = ? WHERE run_id = ?', workflowJson, now(), runId)
  }

  /**
   * What the workflow's last finished runs cost in US dollars, newest first. A run counts together with those that
   * resumed it, and only when every request had a price.
   */
  workflowCosts(skillId: string, version: number | null, scope: { groupId?: string; botId: string }, limit = 5): number[] {
    const inScope = scope.groupId ? 'runs.group_id = ?' : 'runs.group_id IS NULL AND runs.bot_id = ?'
    const rows = this.#database.all<{ cost: unknown }>(
      `WITH recent AS (
        SELECT rowid AS number, run_id, coalesce(root_run_id, run_id) AS root, workflow_json ->> '$.version' AS version
        FROM run_recovery WHERE workflow_skill_id = ? ORDER BY rowid DESC LIMIT ${maxRecentRuns}
      )
      SELECT snapshot_json ->> '$.knownCostUsd' AS cost
      FROM recent JOIN runs ON runs.id = recent.run_id JOIN execution_budgets ON root_run_id = recent.root
      WHERE recent.version IS ? AND runs.status = 'done' AND ${inScope}
        AND cost > 0 AND snapshot_json ->> '$.requests' > 0 AND snapshot_json ->> '$.unknownCostRequests' = 0
      GROUP BY recent.root ORDER BY max(recent.number) DESC LIMIT ?`,
      skillId,
      version,
      scope.groupId || scope.botId,
      limited(limit, maxCosts),
    )
    return rows.flatMap(({ cost }) => (Number.isFinite(cost) ? [Number(cost)] : []))
  }

  /** The workflows that start-up left queued for another try, oldest first. */
  queuedWorkflows(limit = maxQueued): { run: Run; workflow: RunWorkflow | null }[] {
    const rows = this.#database.all<Row>(
      `SELECT ${runColumns}, workflow_json AS workflow FROM runs JOIN run_recovery ON run_recovery.run_id = runs.id
      WHERE ${unfinished} AND ${KEPT_QUEUED} ORDER BY runs.rowid LIMIT ?`,
      limited(limit, maxQueued),
    )
    return rows.map(({ workflow, ...run }) => ({ run: parseRun(run), workflow: readJson(RunWorkflowSchema, workflow) ?? null }))
  }

  get #database() {
    return this.#store.database
  }
}
