/*
 * Shows the tool calls, model requests and active time that a conversation's latest run has used,
 * against their limits, with notes on cost. `useBudget` reads the budget once for each scope, peer
 * and round, and events then keep it current. A status event of the same conversation starts a new
 * round, which is how a new run comes into view. The panel renders nothing until there is a budget
 * or a failure to show.
 */
import { useEffect, useState } from 'react'

import type { BudgetSnapshot, ExecutionScope } from '#contract/execution/limits.ts'

import { useRpc, useRpcEvent } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { formatDuration, formatUsd, grouped } from '../../wording/amounts.ts'
import styles from './UsagePanel.module.css'

const LIMIT_MS = 10_000

/** How much of what it may use a Bot's work in a topic has used. */
export function UsagePanel({ scope }: { scope: ExecutionScope }) {
  const t = useT()
  const { budget, failed, retry } = useBudget(scope)
  // Undefined means not read yet, null that there is no run. A failed first reading still shows
  // the panel, with its retry button.
  if (budget === null || (budget === undefined && !failed)) return null
  return (
    <section aria-label={t('execution.usage')}>
      <h3>{t('execution.usage')}</h3>
      {failed && <p role="alert" className={styles['error']}>{t('execution.readError')} <Button variant="ghost" onClick={retry}>{t('common.retry')}</Button></p>}
      {budget && <Usage budget={budget} />}
    </section>
  )
}

function Usage({ budget }: { budget: BudgetSnapshot }) {
  const t = useT()
  const { limits, tools, requests, activeMillis, knownCostUsd, unknownCostRequests, unknownUsageRequests, exhaustedReason } = budget
  // Limit and use need the same unit, so the seconds of the time limit become milliseconds: 90
  // turns into 90,000.
  const amounts = [
    { key: 'execution.usedTools', used: tools, limit: limits.toolCalls, say: grouped },
    { key: 'execution.usedRequests', used: requests, limit: limits.modelRequests, say: grouped },
    { key: 'execution.usedTime', used: activeMillis, limit: limits.activeSeconds * 1000, say: (milliseconds: number) => formatDuration(milliseconds, t) },
  ] as const
  return (
    <>
      <dl className={styles['amounts']}>
        {amounts.map(({ key, used, limit, say }) => (
          <div key={key}>
            <dt>{t(key)}</dt>
            <dd>{t('execution.usedOf', { used: say(used), limit: say(limit) })}</dd>
            <progress aria-label={t(key)} max={limit} value={Math.min(used, limit)} />
          </div>
        ))}
      </dl>
      <div className={styles['notes']}>
        {(requests > unknownCostRequests || knownCostUsd > 0) && <p>{t('execution.knownCost', { cost: formatUsd(knownCostUsd) })}</p>}
        {unknownCostRequests > 0 && <p>{t('execution.unknownCost', { count: unknownCostRequests })}</p>}
        {unknownUsageRequests > 0 && <p>{t('execution.unknownUsage', { count: unknownUsageRequests })}</p>}
        {exhaustedReason !== null && (
          <p className={styles['error']}>{t(exhaustedReason === 'repeated_operation' ? 'errors.repeated_operation' : 'execution.usedUp')}</p>
        )}
      </div>
    </>
  )
}

/** Of the work that began last. Null: none has begun. */
function useBudget({ botId, conversationId }: ExecutionScope) {
  const { peer } = useRpc()
  const [budget, setBudget] = useState<BudgetSnapshot | null>()
  const [failed, setFailed] = useState(false)
  const [round, setRound] = useState(0)
  const retry = (): void => setRound((now) => now + 1)
  useRpcEvent('execution.budget.changed', (changed) => {
    // Updates just the run that is shown, and never with a lower version. A budget of another run
    // is left to the next reading.
    setBudget((now) => (now?.rootRunId === changed.rootRunId && changed.version >= now.version ? changed : now))
  })
  // A status event may mean that another run has begun, so the budget is read again.
  useRpcEvent('chat.status', (status) => {
    if (status.botId === botId && status.conversationId === conversationId) retry()
  })
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    void peer?.call('execution.budget.get', { botId, conversationId }, { signal, timeoutMs: LIMIT_MS }).then(
      (read) => {
        if (signal.aborted) return
        setFailed(false)
        // An event may have overtaken this answer: for the same run, version 7 from an event stays
        // when version 6 is read. A different run, or null, replaces what is shown.
        setBudget((now) => (read && now?.rootRunId === read.rootRunId && now.version > read.version ? now : read))
      },
      () => !signal.aborted && setFailed(true),
    )
    // Runs before each new round and on unmounting, so a late answer for a former scope is
    // ignored.
    return () => request.abort()
  }, [peer, botId, conversationId, round])
  return { budget, failed, retry }
}
