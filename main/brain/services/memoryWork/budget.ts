import { memoryBudgetDayStart } from '#store/memory/budgetDay.ts'
import { memoryMaintenanceUsage } from '#store/memory/maintenanceUsage.ts'
import type { Store } from '#store/store.ts'

/** Whether work on memories has had its share of the day; models without a price are counted by what they read and wrote. */
export function isDaySpent({ settings, database }: Store): boolean {
  const { memoryExtractionDailyCostUsd, memoryExtractionDailyTokens } = settings.get()
  const { costUsd, tokens } = memoryMaintenanceUsage(database, memoryBudgetDayStart())
  return costUsd >= (memoryExtractionDailyCostUsd ?? 0.5) || tokens >= (memoryExtractionDailyTokens ?? 2_000_000)
}
