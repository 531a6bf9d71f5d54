import { useEffect, useRef } from 'react'

import { FIRST_SCREEN_CHANNEL } from '#contract/desktop/channels.ts'

import { ChatScreen } from '../chat/ChatScreen.tsx'
import { SetupFlow } from '../setup/SetupFlow.tsx'
import { BrainStatusScreen } from './BrainStatusScreen.tsx'
import styles from './Routes.module.css'
import { useRpc } from './rpc.ts'
import { useSettings } from './settings.ts'

/** Decides what the window shows. */
export function Routes() {
  const { peer, state } = useRpc()
  const { settings, update, t } = useSettings()
  const connected = state === 'ready' && peer !== undefined
  const ready = state === 'ready' && settings !== undefined

  // A screen that takes no input loses the focus, and whoever was typing wants it back.
  const focused = useRef<Element>(null)
  useEffect(() => {
    if (connected && document.activeElement === document.body && focused.current instanceof HTMLElement) focused.current.focus()
  }, [connected])

  useEffect(() => {
    if (!ready) return
    const timer = setTimeout(() => window.postMessage(FIRST_SCREEN_CHANNEL, '*'))
    return () => clearTimeout(timer)
  }, [ready])

  if (!settings || (state !== 'ready' && !settings.onboardingCompleted)) return <BrainStatusScreen />
  return (
    <>
      {/* While the brain is away the screen stays to be read, and takes no input that would be lost. */}
      <div className={styles['live']} inert={!connected} onFocus={({ target }) => void (focused.current = target)}>
        {settings.onboardingCompleted ? <ChatScreen /> : <SetupFlow onDone={() => update({ onboardingCompleted: true })} />}
      </div>
      {!connected && <p role="status" className={styles['away']}>{t(state === 'ready' ? 'brain.starting' : `brain.${state}`)}</p>}
    </>
  )
}
