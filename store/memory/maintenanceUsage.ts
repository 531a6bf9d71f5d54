/*
 * Sums the tokens and cost of three kinds of memory work in one query over their tables.
 */
import type { Database } from '../base/database.ts'

export interface MemoryMaintenanceUsage {
  tokens: number
  costUsd: number
}

/** What extraction, organisation and consolidation of memories have spent since a time. */
export function memoryMaintenanceUsage(database: Database, since: string): MemoryMaintenanceUsage {
  // Extractions and organisations that have not started count by their creation time. A negative
  // cost counts as 0 in its own row: -1 and 2 give 2, not 1.
  const usage = database.get<MemoryMaintenanceUsage>(
    `SELECT coalesce(sum(tokens), 0) AS tokens, coalesce(sum(max(cost_usd, 0)), 0.0) AS costUsd FROM (
      SELECT tokens, cost_usd FROM memory_extractions WHERE coalesce(started_at, created_at) >= ?1
      UNION ALL SELECT tokens, cost_usd FROM memory_organizations WHERE coalesce(started_at, created_at) >= ?1
      UNION ALL SELECT tokens, cost_usd FROM memory_dream_runs WHERE started_at >= ?1
    )`,
    since,
  )
  return usage ?? { tokens: 0, costUsd: 0 }
}
