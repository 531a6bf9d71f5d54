/*
 * Shows a notice while the brain reports that commands are held back, together with a button that
 * asks for another look. The state arrives by three ways: the 'runtime.commands' event, one call
 * when a peer is there, and the answer to the button. The latest one stored decides what is drawn,
 * and with neither a pause nor the cleanup flag nothing is.
 */
import { useEffect, useState } from 'react'

import type { CommandPause as Pause } from '#contract/runtime/methods.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './CommandPause.module.css'

const RECHECK_MS = 120_000

/** Says that Bots can run no commands at the moment, for as long as that is so. */
export function CommandPause() {
  const t = useT()
  const { peer } = useRpc()
  const [{ paused, cleanupUnconfirmed }, setPause] = useState<Pause>({ paused: null })
  const { busy, error, run } = useAction()
  useEffect(() => {
    if (!peer) return
    let isOpen = true
    const settle = (pause: Pause): void => {
      isOpen = false
      setPause(pause)
    }
    // Listening starts before the question goes out, so a change between the two isn't missed. An
    // event closes isOpen through settle, and the late answer is then dropped.
    const unsubscribe = peer.on('runtime.commands', settle)
    // What was told meanwhile is newer.
    peer.call('runtime.commands.get').then((pause) => isOpen && settle(pause), () => {})
    return () => {
      isOpen = false
      unsubscribe()
    }
  }, [peer])

  const recheck = (): void =>
    void run(async () => {
      const pause = await requirePeer(peer).call('runtime.commands.recheck', undefined, { timeoutMs: RECHECK_MS })
      setPause(pause)
      // The answer is stored before it is turned into a failure, so the text for stuck or retrying
      // is up to date while run reports that commands are still paused.
      if (pause.paused) throw new Error('still_paused')
    }, () => 'runtime.commandsStillPaused')
  // Looked at before paused, so the cleanup text wins whatever paused holds. It comes without a
  // button.
  if (cleanupUnconfirmed) return <p role="status" className={styles['pause']}>{t('runtime.commandCleanupUnconfirmed')}</p>
  if (!paused) return null
  return (
    <div role="alert" className={styles['pause']}>
      <Icon name="warning" size={16} />
      <p>
        {t(paused === 'stuck' ? 'runtime.commandsPausedStuck' : 'runtime.commandsPausedRetrying')} {error && t(error)}
      </p>
      <Button variant="secondary" loading={busy} disabled={!peer} onClick={recheck}>{t('runtime.commandsRecheck')}</Button>
    </div>
  )
}
