/*
 * Reads the plan that a topic has at present, shows it as a card and tells the parent which
 * message holds it.
 */
import { useEffect } from 'react'

import type { Group } from '#contract/groups/group.ts'

import { useRpcEvent } from '../../base/rpc.ts'
import { useT } from '../../kit/texts.ts'
import { useReading } from '../useReading.ts'
import { PlanCard } from './PlanCard.tsx'

export interface CurrentPlanProps {
  group: Group
  /** Hears which message holds it; null when the topic has none. */
  onCurrent: (messageId: string | null) => void
}

/** The plan that counts in a group's topic now. */
export function CurrentPlan({ group: { id: groupId, conversationId }, onCurrent }: CurrentPlanProps) {
  const t = useT()
  const { data, again } = useReading(conversationId, (peer, signal) => peer.call('groups.plan.current', { groupId }, { signal }))
  // Events of other groups stop at the comparison and cause no reading.
  useRpcEvent('groups.changed', (changed) => changed.groupId === groupId && again())
  useRpcEvent('groups.plan.changed', (changed) => changed.groupId === groupId && again())
  // Undefined until something was read, null when there is no plan, otherwise the id. The effect
  // below passes on null but not undefined.
  const messageId = data && data.messageId
  useEffect(() => {
    if (messageId !== undefined) onCurrent(messageId)
  }, [messageId, onCurrent])
  // The key gives a plan from another message a fresh card, without the old one's state.
  return data && (
    <section aria-label={t('group.currentPlan')}>
      <h3>{t('group.currentPlan')}</h3>
      <PlanCard key={data.messageId} messageId={data.messageId} card={data.card} />
    </section>
  )
}
