import type { MemoryMaintenanceStatus } from '#contract/memory/maintenance.ts'
import { memoryBudgetDayStart } from '#store/memory/budgetDay.ts'
import { memoryMaintenanceUsage } from '#store/memory/maintenanceUsage.ts'

import type { Brain } from '../../brain.ts'

/** What work on memories has done lately: for one Bot, or for the person's own. */
export function maintenanceOf({ store }: Brain, botId: string | undefined): MemoryMaintenanceStatus {
  return { ...store.memoryExtractions.latest(botId), dailyUsage: memoryMaintenanceUsage(store.database, memoryBudgetDayStart()) }
}
