/*
 * Sums up what a group's members used in the current cycle: tools, requests, time and known cost,
 * with notes on what is unknown or used up. It works in two stages, since the cycle's id has to be
 * read before the usage can be asked for. A changed budget has the usage read again.
 */
import type { Group } from '#contract/groups/group.ts'

import { useRpcEvent } from '../../base/rpc.ts'
import styles from '../../execution/usage/UsagePanel.module.css'
import { useT } from '../../kit/texts.ts'
import { formatDuration, formatUsd, grouped } from '../../wording/amounts.ts'
import { useGroupCycle } from '../status/useGroupCycle.ts'
import { useReading } from '../useReading.ts'

/** What the members have used together for the person's last request. */
export function GroupUsage({ group: { id: groupId, conversationId } }: { group: Group }) {
  const t = useT()
  const { data: cycle } = useGroupCycle(groupId)
  const cycleId = cycle?.cycleId
  // The key stays undefined until the cycle has been read. After that it joins conversation and
  // cycle, so a new request by the person leads to a new key.
  const { data, again } = useReading(cycle && `${conversationId} ${cycleId}`, (peer, signal) =>
    peer.call('groups.execution.usage', { groupId, conversationId, cycleId }, { signal }))
  useRpcEvent('execution.budget.changed', again)
  // Draws nothing before the first answer, or when no root has been counted.
  if (!data || data.rootCount === 0) return null
  // The note on used-up budgets appears only if more roots are exhausted than repeated: 2 against
  // 1 shows both notes, 1 against 1 only the one on repetition.
  const { tools, requests, activeMillis, knownCostUsd, unknownCostRequests, unknownUsageRequests, exhaustedRoots, repeatedRoots = 0 } = data.totals
  const amounts = [
    { key: 'execution.usedTools', value: grouped(tools) },
    { key: 'execution.usedRequests', value: grouped(requests) },
    { key: 'execution.usedTime', value: formatDuration(activeMillis, t) },
  ] as const
  return (
    <section aria-label={t('group.usedRoots')}>
      <h3>{t('group.usedRoots')}</h3>
      <dl className={styles['amounts']}>
        {amounts.map(({ key, value }) => <div key={key}><dt>{t(key)}</dt><dd>{value}</dd></div>)}
      </dl>
      <div className={styles['notes']}>
        {knownCostUsd > 0 && <p>{t('execution.knownCost', { cost: formatUsd(knownCostUsd) })}</p>}
        {unknownCostRequests > 0 && <p>{t('execution.unknownCost', { count: unknownCostRequests })}</p>}
        {unknownUsageRequests > 0 && <p>{t('execution.unknownUsage', { count: unknownUsageRequests })}</p>}
        {exhaustedRoots > repeatedRoots && <p className={styles['error']}>{t('execution.usedUp')}</p>}
        {repeatedRoots > 0 && <p className={styles['error']}>{t('errors.repeated_operation')}</p>}
      </div>
    </section>
  )
}
