/*
 * Lets the person catch up or skip a routine run whose time has passed, and optionally set what
 * happens with later missed runs. Status, error code and age decide which buttons appear. The
 * decision goes to the peer, the reply is checked against this run, and `settled` then takes it
 * over. While the action is busy, has an uncertain end or has no peer, the choices are locked.
 */
import { useState } from 'react'

import { type MissedPolicy, MissedPolicySchema } from '#contract/routines/awayMethods.ts'
import type { RoutineRunView } from '#contract/routines/run.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { messageDateTime } from '../../common/timeLabels.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { useTexts } from '../../kit/texts.ts'
import styles from './card.module.css'
import { Problem } from './Problem.tsx'

const DAY = 86_400_000
const CALL_MS = 30_000

export interface MissedRunCardProps {
  run: RoutineRunView
  /** Takes the run as the person's decision left it. */
  settled: (run: RoutineRunView) => void | Promise<void>
}

/** A run of a routine whose time has passed: caught up or left out, and what is to be done about the next one. */
export function MissedRunCard({ run, settled }: MissedRunCardProps) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const { openPage } = useNavigation()
  const action = useAction()
  // The empty string is the select's "unchanged" choice and no policy. A value the schema doesn't
  // know also falls back to it.
  const [policy, setPolicy] = useState<MissedPolicy | ''>('')
  const [openedAt] = useState(Date.now)
  const { id, routineId, status, errorCode, scheduledFor } = run
  // A run scheduled 25 hours before the card opened is 90,000,000 ms old, more than the 86,400,000
  // of a day, so it can be skipped but not caught up. At exactly 24 hours it still counts as
  // recent, unless the error code says otherwise.
  const isTooOld = errorCode === 'missed_too_old' || openedAt - Date.parse(scheduledFor) > DAY
  // A run already skipped for being too old stays open as well, so the person can still confirm
  // the skip and send a policy with it.
  const isOpen = status === 'missed' || (status === 'skipped_missed' && errorCode === 'missed_too_old')
  // Nobody knows whether it was settled: a second decision might run it twice.
  const isLocked = action.busy || !peer || action.error === 'workspace.actionUncertain'

  const settle = (choice: 'catchup' | 'skip'): void =>
    void action.run(async (signal) => {
      // Spreading the empty string adds nothing, so `missedPolicy` is left out altogether when
      // unchanged. With a policy chosen, it travels in the same call as the decision.
      const params = { runId: id, action: choice, ...(policy && { missedPolicy: policy }) }
      const next = await requirePeer(peer).call('routines.missed.resolve', params, { signal, timeoutMs: CALL_MS })
      // The reply has to be about this run and this routine, and no longer `missed`. Otherwise
      // this throws before `settled`, so a wrong or undecided run is not recorded in the list.
      if (next.id !== id || next.routineId !== routineId || next.status === 'missed') throw new Error('Missed run receipt changed')
      await settled(next)
    })
  return (
    <>
      <p className={styles['lines']}><time dateTime={scheduledFor}>{messageDateTime(new Date(scheduledFor), language)}</time></p>
      {isOpen ? (
        <>
          {isTooOld && <p>{t('routines.missedTooOld')}</p>}
          <AppSelect
            label={t('routines.futureMissed')}
            value={policy}
            disabled={isLocked}
            change={(value) => setPolicy(MissedPolicySchema.safeParse(value).data ?? '')}
            options={[{ value: '', label: t('routines.futureUnchanged') }, ...MissedPolicySchema.options.map((value) => ({ value, label: t(`routines.future.${value}`) }))]}
          />
        </>
      ) : <p role="status">{t(`routines.status.${status}`)}</p>}
      <div className={styles['actions']}>
        {isOpen && status === 'missed' && !isTooOld && <Button disabled={isLocked} onClick={() => settle('catchup')}>{t('routines.catchupNow')}</Button>}
        {isOpen && <Button variant="secondary" disabled={isLocked} onClick={() => settle('skip')}>{t('routines.skipOnce')}</Button>}
        <Button variant="ghost" disabled={action.busy} onClick={() => openPage('routines')}>{t('routines.reviewTask')}</Button>
      </div>
      <Problem error={action.error} />
    </>
  )
}
