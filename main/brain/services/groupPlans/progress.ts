/*
 * Turns a stored workflow and the budget it draws on into the progress that pages show. Settled
 * steps are counted as passed, and optional fields are left out when they have no value.
 */
import type { GroupPlanProgress } from '#contract/groups/planProgress.ts'
import type { GroupWorkflow } from '#store/plans/groupWorkflowsRepo.ts'
import type { Store } from '#store/store.ts'

import { isSettled } from './steps.ts'

/** How far a plan has come, as the pages show it. */
export function progressOf({ budgets }: Pick<Store, 'budgets'>, workflow: GroupWorkflow): GroupPlanProgress {
  const { id, status, progress: { stoppedReason, hold }, steps, budgetRootRunId } = workflow
  const budget = budgets.get(budgetRootRunId)
  // With 3 requests of which 2 have no known cost, the cost of the third is shown and 2 are given
  // as pending. With all 3 unknown the cost is null, as a 0 would look like a real sum. Before the
  // first request the known cost is shown as it is.
  const isKnown = budget && (budget.requests === 0 || budget.unknownCostRequests < budget.requests)
  return {
    workflowRunId: id,
    status,
    stoppedReason,
    steps: steps.map((step) => {
      const { stepId, runId, attempt, verdict, verdictResolution, workspace, conflictFiles, paused } = step
      return {
        stepId, executionRunId: runId, status: step.status, attempt,
        // A review that looks again has yet to say what it thinks now.
        ...(verdict && isSettled(step) && { verdict, ...(verdictResolution && { verdictResolution }) }),
        ...(workspace && { workspace }), ...(conflictFiles && { conflictFiles }), ...(paused && { paused }),
      }
    }),
    passed: steps.filter(isSettled).length,
    total: steps.length,
    ...(hold && { choice: hold }),
    costUsd: isKnown ? budget.knownCostUsd : null,
    ...(budget && { pendingCostRequests: budget.unknownCostRequests }),
    budgetUsd: budget?.limits.costUsd ?? null,
  }
}
