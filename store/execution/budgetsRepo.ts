import { BUDGET_RAISES_MAX, type BudgetSnapshot, BudgetSnapshotSchema, type ExecutionLimits, MAX_COST_USD } from '#contract/execution/limits.ts'

import { insertRow, now, parseJson } from '../base/rows.ts'
import type { Store } from '../store.ts'

type Used = Partial<Omit<BudgetSnapshot, 'rootRunId' | 'version'>>

/** What each root run has used, together with all that it started and all that resumed it. */
export class BudgetsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(rootRunId: string): BudgetSnapshot | undefined {
    const row = this.#store.database.get<{ snapshot: string }>(
      'SELECT snapshot_json AS snapshot FROM execution_budgets WHERE root_run_id = ?',
      rootRunId,
    )
    return row && BudgetSnapshotSchema.parse(parseJson(row.snapshot))
  }

  /** The run's budget; one that goes on keeps the limits that it began with. */
  open(rootRunId: string, limits: ExecutionLimits): BudgetSnapshot {
    return this.#store.database.transaction(
      () =>
        this.get(rootRunId) ??
        this.#save({
          rootRunId,
          limits,
          activeMillis: 0,
          tools: 0,
          requests: 0,
          childTasks: 0,
          activeChildren: 0,
          maxDepth: 0,
          observedTokens: 0,
          knownCostUsd: 0,
          unknownUsageRequests: 0,
          unknownCostRequests: 0,
          exhaustedReason: null,
          version: 0,
        }),
    )
  }

  /** Counts from what is stored, so that runs which share a budget lose nothing of each other's. */
  change(rootRunId: string, changeOf: (current: BudgetSnapshot) => Used): BudgetSnapshot | undefined {
    return this.#store.database.transaction(() => {
      const current = this.get(rootRunId)
      return current && this.#save({ ...current, ...changeOf(current), rootRunId, version: current.version + 1 })
    })
  }

  /** Lets the run go on for half of the money that it began with. Nothing without a cap, or after the last raise. */
  raiseCost(rootRunId: string): BudgetSnapshot | undefined {
    return this.#store.database.transaction(() => {
      const current = this.get(rootRunId)
      const cap = current?.limits.costUsd ?? null
      if (!current || cap === null || current.costRaises?.count === BUDGET_RAISES_MAX) return undefined
      const { count, baseUsd } = current.costRaises ?? { count: 0, baseUsd: cap }
      return this.change(rootRunId, ({ limits }) => ({
        limits: { ...limits, costUsd: Math.min(cap + baseUsd / 2, MAX_COST_USD) },
        costRaises: { count: count + 1, baseUsd },
        exhaustedReason: null,
      }))
    })
  }

  #save(snapshot: BudgetSnapshot): BudgetSnapshot {
    const { rootRunId } = BudgetSnapshotSchema.parse(snapshot)
    insertRow(
      this.#store.database,
      'execution_budgets',
      { rootRunId, snapshotJson: JSON.stringify(snapshot), updatedAt: now() },
      'ON CONFLICT (root_run_id) DO UPDATE SET snapshot_json = excluded.snapshot_json, updated_at = excluded.updated_at',
    )
    return snapshot
  }
}
