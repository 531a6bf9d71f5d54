/*
 * Turns what the store holds about one run into separate sections of its receipt: memories, cost,
 * child tasks, unproven claims, a possible budget raise and uncertain tool calls. Most of these
 * functions return a fragment to be spread into the receipt, where an empty object leaves the
 * field out; the cost is null instead when there is no budget record. Budgets and child tasks are
 * looked up through the root run, because several runs can draw on one budget.
 */
import { IdSchema } from '#contract/common/id.ts'
import { BUDGET_RAISES_MAX } from '#contract/execution/limits.ts'
import type { DeliveryEvidence } from '#contract/receipts/evidence.ts'
import { RECEIPT_CHILD_MODELS, RECEIPT_UNCERTAIN, RECEIPT_UNVERIFIED, type RunReceipt } from '#contract/receipts/receipt.ts'
import type { Run } from '#contract/runs/run.ts'
import type { ReplyFacts } from '#store/runs/replyFacts.ts'
import type { Store } from '#store/store.ts'

import { CONTINUATION_PREFIX } from '../execution/budgetRoot.ts'

const MAX_MEMORIES = 20

/** The memories that the run went by, in their present wording. */
export function memoriesOf({ runReceipts }: Store, messageId: string): Pick<RunReceipt, 'memories'> {
  const { total, items } = runReceipts.usedMemories(messageId, MAX_MEMORIES)
  if (total === 0) return {}
  // Entries whose id fails the schema are dropped while `total` stays as the store gave it, so
  // there may be fewer items than it says.
  return { memories: { total, items: items.filter(({ id }) => IdSchema.safeParse(id).success).map(({ text, ...memory }) => ({ ...memory, text: text && text.slice(0, 400) })) } }
}

export function spendingOf({ budgets, runReceipts }: Store, runId: string, rootRunId: string): RunReceipt['cost'] {
  const used = budgets.get(rootRunId)
  if (!used) return null
  const { requests, observedTokens, knownCostUsd, unknownCostRequests, activeMillis, exhaustedReason } = used
  // With 5 requests, all 5 of unknown cost, the sum says nothing and becomes null; with 2 of 5
  // unknown it is kept, and covers only the known part.
  return {
    shared: runReceipts.sharesBudget(rootRunId, runId, CONTINUATION_PREFIX),
    requests, tokens: Math.round(observedTokens), unknownCostRequests, exhaustedReason,
    costUsd: requests > 0 && unknownCostRequests >= requests ? null : knownCostUsd,
    activeMs: Math.round(activeMillis),
  }
}

export function tasksOf({ runReceipts }: Store, runId: string, rootRunId: string): Pick<RunReceipt, 'childTasks' | 'childModels'> {
  const counts = runReceipts.childTasks(rootRunId, runId)
  // A status that none of the three lists below names still counts in `total`, so the parts may
  // add up to less.
  const count = (...statuses: string[]): number => counts.filter(({ status }) => statuses.includes(status)).reduce((sum, each) => sum + each.count, 0)
  const total = counts.reduce((sum, each) => sum + each.count, 0)
  const childModels = total === 0 ? [] : runReceipts.childModels(rootRunId, runId, RECEIPT_CHILD_MODELS)
  return {
    childTasks: { total, done: count('done'), failed: count('error', 'aborted', 'interrupted'), running: count('queued', 'running', 'stopping') },
    ...(childModels.length > 0 && { childModels }),
  }
}

export function unverifiedOf({ runReceipts }: Store, runId: string, evidence: readonly DeliveryEvidence[], plan: ReplyFacts['planAtEnd']): Omit<RunReceipt['unverified'], 'failedCheck'> {
  const claims = evidence.filter((each) => each.kind === 'unverified')
  // The plan counts only if this run updated it; otherwise, or without a plan, both numbers fall
  // back to 0.
  const { open = 0, total = 0 } = (runReceipts.updatedPlan(runId) && plan) || {}
  return {
    items: claims.slice(0, RECEIPT_UNVERIFIED).map(({ label, source }) => ({ label: label.slice(0, 200), source })),
    total: claims.length, openTodos: open, todoTotal: total,
  }
}

/** Only workflows and the steps of plans know what they should cost, so only those that their cap stopped are offered more. */
export function raiseOf({ budgets, groupHandoffs, runRecovery, runs }: Store, { id, errorCode, taskId }: Run, rootRunId: string): Pick<RunReceipt, 'budgetRaise'> {
  const isPlanned = runRecovery.get(id)?.workflow || (taskId !== null && groupHandoffs.get(taskId)?.spec.workflowStep)
  const budget = errorCode === 'budget_exhausted' && isPlanned ? budgets.get(rootRunId) : undefined
  const capUsd = budget?.limits.costUsd
  if (!capUsd || budget.exhaustedReason !== 'cost') return {}
  const { count: used = 0, baseUsd = capUsd } = budget.costRaises ?? {}
  // The raise is half of the base, not of the present cap: base 4 and cap 6 offer 2 more. Before
  // the first raise the cap itself is the base. A raise that is used up or overtaken by a later
  // run is still reported, with `available` false.
  return { budgetRaise: { available: used < BUDGET_RAISES_MAX && !runs.hasRunAfter(id), capUsd, raiseUsd: baseUsd / 2, used, max: BUDGET_RAISES_MAX } }
}

export function uncertainOf({ toolJournal }: Store, runId: string): Pick<RunReceipt, 'uncertain'> {
  const total = toolJournal.uncertainCount(runId)
  if (total === 0) return {}
  // The list is limited but `total` is counted separately, so a reader can tell that some are left
  // out.
  const items = toolJournal.uncertain(runId, RECEIPT_UNCERTAIN).map(({ tool, effectClass, createdAt }) => ({ tool: tool.slice(0, 80), effectClass, createdAt }))
  return { uncertain: { items, total } }
}
