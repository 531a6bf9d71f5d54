import type { RunReceipt } from '#contract/receipts/receipt.ts'
import type { Translator } from '#contract/text/translator.ts'

import { formatDuration, formatUsd, grouped } from '../../wording/amounts.ts'

export type ReceiptTone = 'danger' | 'warn' | 'ok'

/** One of the few facts that tell a run's story at a glance. */
export interface ReceiptChip {
  id: string
  text: string
  tone?: ReceiptTone | undefined
}

export function receiptSummaryChips(receipt: RunReceipt, t: Translator): ReceiptChip[] {
  const { outputs, actions, approvals, budgetRaise } = receipt
  const duration = receiptDuration(receipt)
  const counted = (id: 'files' | 'commands' | 'approvals' | 'delivered' | 'sent', count: number): ReceiptChip | false =>
    count > 0 && { id, text: t(`receipt.chip.${id}`, { count: count < 1000 ? count : grouped(count) }) }
  const chips = [
    outcomeChip(receipt, t),
    attentionChip(receipt, t),
    counted('files', outputs.filesTotal),
    counted('commands', actions.commands),
    counted('approvals', approvals.asked),
    counted('delivered', outputs.attachments),
    counted('sent', actions.sentDrafts),
    budgetRaise && { id: 'budget', text: t('receipt.budgetRaise.stopped', { cap: formatUsd(budgetRaise.capUsd) }), tone: 'warn' as const },
    duration !== undefined && { id: 'time', text: formatDuration(duration, t) },
    costChip(receipt, t),
  ]
  return chips.filter((chip) => chip !== false && chip !== undefined)
}

/** How long the run took by the clock. */
export function receiptDuration({ startedAt, finishedAt }: RunReceipt): number | undefined {
  const duration = startedAt && finishedAt ? Date.parse(finishedAt) - Date.parse(startedAt) : -1
  return duration >= 0 ? duration : undefined
}

function outcomeChip({ outcome, delivery }: RunReceipt, t: Translator): ReceiptChip | undefined {
  if (outcome !== 'done') return { id: 'outcome', text: t(`receipt.outcome.${outcome}`), tone: outcome === 'failed' ? 'danger' : 'warn' }
  if (delivery?.status === 'failed') return { id: 'outcome', text: t('receipt.chip.deliveryFailed'), tone: 'danger' }
  return delivery?.status === 'manual' ? { id: 'outcome', text: t('receipt.chip.waiting'), tone: 'warn' } : undefined
}

function attentionChip(receipt: RunReceipt, t: Translator): ReceiptChip | undefined {
  const { delivery } = receipt
  if (delivery?.status === 'passed') return { id: 'delivery', text: t('receipt.chip.deliveryPassed'), tone: 'ok' }
  const count = Math.max(receiptAttention(receipt), delivery ? 1 : 0)
  return count > 0 ? { id: 'attention', text: t('receipt.chip.attention', { count }), tone: 'warn' } : undefined
}

/** What the person had better look at: open ends, claims without proof, and calls that may or may not have gone through. */
const receiptAttention = ({ unverified, uncertain }: RunReceipt): number =>
  unverified.total + (uncertain?.total ?? 0) + (unverified.failedCheck ? 1 : 0) + (unverified.openTodos > 0 ? 1 : 0)

/** Below each reply stands what it cost, not that this isn't known or was nothing; the details say so. */
function costChip({ cost, outcome }: RunReceipt, t: Translator): ReceiptChip | undefined {
  if (!cost?.costUsd) return undefined
  const known = formatUsd(cost.costUsd)
  return { id: 'cost', text: cost.unknownCostRequests > 0 || outcome === 'stopped' ? t('receipt.chip.costPartial', { cost: known }) : known }
}
