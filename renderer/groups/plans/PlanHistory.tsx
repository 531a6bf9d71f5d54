/*
 * Lists earlier plans of a topic behind a toggle. Plans is mounted only while the toggle is open,
 * so nothing is read before that, and closing it drops what was read. It goes through the topic's
 * messages, keeps those with a recorded plan and leaves out the one named by except.
 */
import { useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import type { Group } from '#contract/groups/group.ts'

import { useRpcEvent } from '../../base/rpc.ts'
import { readUpTo } from '../../base/stores/readUpTo.ts'
import { Toggle } from '../../evidence/Toggle.tsx'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { useReading } from '../useReading.ts'
import styles from './PlanCard.module.css'
import { PlanMessages } from './PlanMessages.tsx'

/**
 * Counts messages read, not plans found: the filter for plans comes after the reading.
 */
const MAX_MESSAGES = 1000

/** The plans that a topic had before, read when the person asks for them; the newest first. */
export function PlanHistory({ group, except }: { group: Group; except: string }) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  return (
    <section aria-label={t('group.plan.history')} className={styles['history']}>
      <Toggle isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>{t('group.plan.history')}</Toggle>
      {isOpen && <Plans group={group} except={except} />}
    </section>
  )
}

function Plans({ group: { id: groupId, conversationId: topicId }, except }: { group: Group; except: string }) {
  const t = useT()
  // Reversing puts the newest message first and the oldest last, where the cursor for the next
  // page is needed. A page of m7, m8, m9 becomes m9, m8, m7, and the next call asks for what lies
  // before m7.
  const { data, failed, again } = useReading(topicId, async (peer, signal) => {
    const messages = await readUpTo<Message>(MAX_MESSAGES, async (last, limit) =>
      // Each page begins with its oldest message.
      (await peer.call('groups.topics.history', { groupId, topicId, before: last?.id, limit }, { signal })).toReversed())
    return messages.filter((message) => recordedFact(message, 'groupPlan') !== undefined)
  })
  useRpcEvent('groups.plan.changed', (changed) => changed.groupId === groupId && again())
  // Filtered on render, so another except needs no new reading. Undefined while there is no data,
  // which is told apart from an empty list below.
  const plans = data?.filter(({ id }) => id !== except)
  return (
    <div className={styles['question']}>
      {failed && <p role="alert" className={styles['error']}>{t('workspace.failed')} <Button variant="ghost" onClick={again}>{t('common.retry')}</Button></p>}
      {!plans && !failed && <p role="status" className={styles['note']}>{t('common.loading')}</p>}
      {plans?.length === 0 && <p className={styles['note']}>{t('group.plan.noHistory')}</p>}
      {plans?.map((message) => <PlanMessages key={message.id} message={message} />)}
    </div>
  )
}
