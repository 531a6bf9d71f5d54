/*
 * Reports the latest extraction of memories, the usage since the budget's day began and, if there
 * is one, what stands in its way. `maintenanceOf` puts these together, and `issueOf` picks the
 * single issue to show.
 */
import { memoryFailureReason } from '#contract/memory/failureReason.ts'
import type { MemoryMaintenanceStatus } from '#contract/memory/maintenance.ts'
import { memoryBudgetDayStart } from '#store/memory/budgetDay.ts'
import { memoryMaintenanceUsage } from '#store/memory/maintenanceUsage.ts'
import type { Store } from '#store/store.ts'

import { isDaySpent } from '../memoryWork/budget.ts'

/** What work on memories has done lately: for one Bot, or for the person's own. */
export function maintenanceOf(store: Store, botId: string | undefined): MemoryMaintenanceStatus {
  const issue = issueOf(store, botId)
  return {
    ...store.memoryExtractions.latest(botId),
    dailyUsage: memoryMaintenanceUsage(store.database, memoryBudgetDayStart()),
    ...(issue && { issue }),
  }
}

function issueOf(store: Store, botId: string | undefined): MemoryMaintenanceStatus['issue'] {
  const isWaiting = store.memoryExtractions.waitingSince() !== undefined
  // A spent budget counts only while something waits for it, and it hides an earlier failure. It
  // is the same for all Bots, whichever was asked about.
  if (isWaiting && isDaySpent(store)) return { reason: 'budget_exhausted', count: 1, task: 'extraction' }
  const failure = store.backgroundFailures.latest('memory_extraction', botId)
  return failure && { reason: memoryFailureReason(failure.reasonCode), count: failure.streak, task: 'extraction' }
}
