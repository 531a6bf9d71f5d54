/*
 * Chooses between the status screen, the set-up and the main screen from the state of the brain,
 * the settings and the workspace. Two values steer the rest: settled, when the first screen is
 * complete, announces it to the window, and usable, when there is a connection and no cover, gives
 * the focus back. A lost connection makes parts inert instead of unmounting them once onboarding
 * is done.
 */
import { lazy, Suspense, useEffect, useRef } from 'react'

import { FIRST_SCREEN_CHANNEL } from '#contract/desktop/channels.ts'

import { useNavigation } from '../base/navigation.ts'
import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { useStartupDisplay } from '../base/startup/display.ts'
import { useWorkspace } from '../base/workspace.ts'
import { BrainStatusScreen } from './BrainStatusScreen.tsx'
import { Dialogs } from './Dialogs.tsx'
import { MainScreen } from './MainScreen.tsx'
import { RestartBrain } from './RestartBrain.tsx'
import styles from './Routes.module.css'
import { StartupCapture } from './startup/StartupCapture.tsx'
import { useStartupCover } from './startup/useStartupCover.ts'
import { useNavigationRequests } from './useNavigationRequests.ts'

/**
 * React's lazy wants a default export, so the named one is wrapped. The module is loaded only when
 * the set-up is first rendered.
 */
const SetupFlow = lazy(async () => ({ default: (await import('../setup/SetupFlow.tsx')).SetupFlow }))

/** Decides what the window shows. */
export function Routes() {
  const { peer, state, navigation } = useRpc()
  const { settings, update, t } = useSettings()
  const { view, settingsOverlay, dialog } = useNavigation()
  const { loading, error } = useWorkspace(({ loading, error }) => ({ loading, error }))
  // Matters only after onboarding and in the chat view. Any other view is settled as soon as the
  // workspace has loaded, and the set-up does not wait for either.
  const historySettled = useStartupDisplay()?.historySettled ?? false
  const onboarded = settings?.onboardingCompleted ?? false
  const lost = useNavigationRequests(onboarded)

  const connected = state === 'ready' && peer !== undefined
  const inChat = view.name === 'chat'
  /** Nothing of the first screen is still to come. */
  const settled = connected && settings !== undefined && !error && (!onboarded || (!loading && (historySettled || !inChat)))
  const covered = useStartupCover({
    connected,
    settled,
    failed: error || state === 'failed',
    leftChat: !inChat || [settingsOverlay, dialog, navigation].some(Boolean),
  })
  const usable = connected && !covered

  // What takes no input has no focus either, and whoever was or will be typing wants it there.
  const layer = useRef<HTMLDivElement>(null)
  // Remembers the last element that had the focus in the layer. It is a ref because a change of
  // focus needs no render.
  const focused = useRef<Element>(null)
  useEffect(() => {
    if (!usable) return
    // What had the focus may be gone meanwhile, and a dialog lets nothing outside have it. Questions among the messages have fields as well.
    for (const target of [focused.current, ...(layer.current?.querySelectorAll('dialog[open], footer textarea') ?? [])]) {
      // Focusing something removed or inert has no effect and leaves the body active, so the next
      // target is tried. The first one that takes the focus ends the loop, and a focus that is
      // already elsewhere is left alone.
      if (document.activeElement !== document.body) break
      if (target instanceof HTMLElement) target.focus()
    }
  }, [usable])

  useEffect(() => {
    if (!settled) return
    // Posted in a later task, so if settled turns false before then, the cleanup cancels the
    // message.
    const timer = setTimeout(() => window.postMessage(FIRST_SCREEN_CHANNEL, '*'))
    return () => clearTimeout(timer)
  }, [settled])

  // After onboarding, a state such as 'failed' keeps the main screen with a notice. During the
  // set-up the same state leads to the status screen, or to nothing while the cover stands.
  const isLive = settings !== undefined && (state === 'ready' || onboarded)
  if (!isLive) return covered ? null : <BrainStatusScreen />
  return (
    <>
      <StartupCapture />
      <div ref={layer} className={styles['live']} inert={covered || (!onboarded && !connected)} onFocus={({ target }) => void (focused.current = target)}>
        <Suspense>
          {onboarded ? <MainScreen away={!connected} /> : <SetupFlow onDone={() => update({ onboardingCompleted: true })} />}
        </Suspense>
        <div inert={!connected}>
          <Dialogs />
        </div>
      </div>
      {lost && <p role="alert" className={styles['notice']}>{t('routines.navigationFailed')}</p>}
      {!connected && !covered && (
        <div className={styles['away']}>
          <p role="status">{t(state === 'ready' ? 'brain.starting' : `brain.${state}`)}</p>
          <RestartBrain />
        </div>
      )}
    </>
  )
}
