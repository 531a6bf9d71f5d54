import { BudgetRaise } from '../messages/receipts/BudgetRaise.tsx'
import { useRunReceipt } from '../messages/receipts/receipts.ts'

export interface MoreBudgetProps {
  runId: string
  /** Reads again what the run was for. */
  again: () => void
}

/** Lets a member go on that stopped at its spending limit, where that can be raised. */
export function MoreBudget({ runId, again }: MoreBudgetProps) {
  const { data, reload } = useRunReceipt(runId)
  const goOn = (): void => {
    reload()
    again()
  }
  return data?.budgetRaise && <BudgetRaise receipt={data} offer={data.budgetRaise} reload={goOn} />
}
