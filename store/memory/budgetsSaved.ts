import type { Database } from '../base/database.ts'

export interface SavedBudgets {
  dailyRaised: boolean
  runRaised: boolean
  /** The daily budget had already been spent when it was raised. */
  dailyWasExhausted: boolean
}

/** Marks what saved budgets allow the latest day's consolidation runs that a limit had stopped; no mark is ever lowered. */
export function budgetsSaved(database: Database, { dailyRaised, runRaised, dailyWasExhausted }: SavedBudgets): void {
  database.run(
    `UPDATE memory_dream_runs SET budget_update = CASE
      WHEN budget_update = 'retry'
        OR (?1 AND failure_reason = 'budget_exhausted')
        OR (?1 AND ?2 AND failure_reason IS NULL) THEN 'retry'
      WHEN budget_update = 'continue' OR ?3 OR (?1 AND failure_reason IS NULL) THEN 'continue'
      ELSE 'saved' END
    WHERE day = (SELECT max(day) FROM memory_dream_runs) AND status = 'limited'`,
    Number(dailyRaised),
    Number(dailyWasExhausted),
    Number(runRaised),
  )
}
