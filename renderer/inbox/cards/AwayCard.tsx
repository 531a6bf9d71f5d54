/*
 * Offers to resume the routines that were paused while the person was away, and turns into a
 * confirmation once none is left. One action resumes them, reads the summary and then refreshes
 * the inbox, in that order. A step that throws keeps the later ones from running, and Problem
 * shows the action's error.
 */
import { useState } from 'react'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'
import { Problem } from './Problem.tsx'

const CALL_MS = 30_000

/** Routines that were paused because nobody was there to read what they do. */
export function AwayCard({ refresh }: { refresh: () => Promise<void> }) {
  const t = useT()
  const { peer } = useRpc()
  const { openPage } = useNavigation()
  const { busy, error, run } = useAction()
  const [isRestored, setRestored] = useState(false)
  const resume = (): void =>
    void run(async (signal) => {
      const options = { signal, timeoutMs: CALL_MS }
      await requirePeer(peer).call('routines.resumeAway', {}, options)
      const { counts } = await requirePeer(peer).call('routines.summary', undefined, options)
      // Resuming may leave some paused, so the summary decides and not the first call's success.
      // With `awayPaused` at 2 the button stays and can be pressed again; at 0 it gives way to the
      // confirmation.
      if (counts.awayPaused === 0) setRestored(true)
      await refresh()
    })
  return (
    <>
      <p role="status" className={styles['lines']}>{t(isRestored ? 'routines.awayRestored' : 'routines.away')}</p>
      <div className={styles['actions']}>
        {!isRestored && <Button loading={busy} disabled={!peer} onClick={resume}>{t('routines.resumeAwayAll')}</Button>}
        <Button variant="ghost" disabled={busy} onClick={() => openPage('routines')}>{t('routines.reviewTask')}</Button>
      </div>
      <Problem error={error} />
    </>
  )
}
