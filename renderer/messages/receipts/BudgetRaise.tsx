/*
 * Offers to resume a run with a raised budget, or says why that can't be had. A press sends
 * `runs.resume`, and success makes the owner read the receipt again, from which the next offer
 * comes.
 */
import type { RunReceipt } from '#contract/receipts/receipt.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { formatUsd } from '../../wording/amounts.ts'
import styles from './RunReceipt.module.css'

export interface BudgetRaiseProps {
  receipt: RunReceipt
  offer: NonNullable<RunReceipt['budgetRaise']>
  reload: () => void
}

/**
 * Thirty seconds, passed as the timeout of the resume call.
 */
const RESUME_MS = 30_000

/** Lets a run go on that stopped at its spending limit. */
export function BudgetRaise({ receipt: { botId, conversationId, runId }, offer, reload }: BudgetRaiseProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // When `available` is false the counts choose the text: 3 used of 3 tells of the limit, 1 used
  // of 3 says superseded. When it is true, the count is told only once something has been used.
  const { available, used, max, raiseUsd } = offer
  const raise = async (): Promise<void> => {
    const request = { botId, conversationId, runId, origin: 'user', raiseBudget: true } as const
    const resumed = await run(
      (signal) => requirePeer(peer).call('runs.resume', request, { signal, timeoutMs: RESUME_MS }),
      () => 'receipt.budgetRaise.error',
    )
    // The offer is a prop, so only reading the receipt again can change what stands here after a
    // resume.
    if (resumed) reload()
  }
  return (
    <div className={styles['budget']}>
      {available ? (
        <Button variant="secondary" loading={busy} disabled={!peer} onClick={() => void raise()}>
          {t('receipt.budgetRaise.action', { amount: formatUsd(raiseUsd) })}
        </Button>
      ) : (
        <p>{used >= max ? t('receipt.budgetRaise.limit', { max }) : t('receipt.budgetRaise.superseded')}</p>
      )}
      {available && used > 0 && <p>{t('receipt.budgetRaise.used', { used, max })}</p>}
      {error && <p role="alert">{t(error)}</p>}
    </div>
  )
}
