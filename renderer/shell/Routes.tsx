import { useEffect, useRef } from 'react'

import { FIRST_SCREEN_CHANNEL } from '#contract/desktop/channels.ts'

import { ChatScreen } from '../chat/ChatScreen.tsx'
import { SetupFlow } from '../setup/SetupFlow.tsx'
import { useWorkspace } from '../sidebar/workspace.ts'
import { useStartupDisplay } from '../startup/display.ts'
import { StartupCapture } from '../startup/StartupCapture.tsx'
import { useStartupCover } from '../startup/useStartupCover.ts'
import { BrainStatusScreen } from './BrainStatusScreen.tsx'
import styles from './Routes.module.css'
import { useRpc } from './rpc.ts'
import { useSettings } from './settings.ts'

/** Decides what the window shows. */
export function Routes() {
  const { peer, state, navigation } = useRpc()
  const { settings, update, t } = useSettings()
  const { loading, error } = useWorkspace()
  const historySettled = useStartupDisplay()?.historySettled ?? false
  const connected = state === 'ready' && peer !== undefined
  /** Nothing of the first screen is still to come. */
  const settled = connected && settings !== undefined && (!settings.onboardingCompleted || (!loading && historySettled))
  const covered = useStartupCover({
    connected,
    settled,
    failed: error || state === 'failed',
    leftChat: navigation !== undefined,
  })
  const usable = connected && !covered

  // A screen that takes no input has no focus either, and whoever was or will be typing wants it there.
  const layer = useRef<HTMLDivElement>(null)
  const focused = useRef<Element>(null)
  useEffect(() => {
    const target = focused.current ?? layer.current?.querySelector('textarea')
    if (usable && document.activeElement === document.body && target instanceof HTMLElement) target.focus()
  }, [usable])

  useEffect(() => {
    if (!settled) return
    const timer = setTimeout(() => window.postMessage(FIRST_SCREEN_CHANNEL, '*'))
    return () => clearTimeout(timer)
  }, [settled])

  const isLive = settings !== undefined && (state === 'ready' || settings.onboardingCompleted)
  return (
    <>
      {!isLive && !covered && <BrainStatusScreen />}
      {isLive && (
        <>
          <StartupCapture />
          {/* While the brain is away the screen stays to be read, and takes no input that would be lost. */}
          <div ref={layer} className={styles['live']} inert={!usable} onFocus={({ target }) => void (focused.current = target)}>
            {settings.onboardingCompleted ? <ChatScreen /> : <SetupFlow onDone={() => update({ onboardingCompleted: true })} />}
          </div>
          {!connected && !covered && (
            <p role="status" className={styles['away']}>{t(state === 'ready' ? 'brain.starting' : `brain.${state}`)}</p>
          )}
        </>
      )}
    </>
  )
}
