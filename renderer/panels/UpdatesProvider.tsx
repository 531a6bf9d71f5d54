/*
 * Holds the updater's state and shares it, with the actions on it, through a context. States come
 * in by subscription, and actions go out over the bridge. When the bridge gives no state, or
 * reports a development build, checks go to the peer instead and their outcome is kept apart as
 * the fallback. A count of holds tells whether the corner notice must stay hidden.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'

import type { AppUpdateResult } from '#contract/app/release.ts'
import type { MainBridge } from '#contract/desktop/bridge.ts'
import type { DesktopUpdateAction, DesktopUpdateState } from '#contract/desktop/updates.ts'

import { type BrainPeer, requirePeer, useRpc } from '../base/rpc.ts'
import { openWebsite } from './openWebsite.ts'
import { UpdatesContext, type UpdatesContextValue } from './updates.ts'

export interface UpdatesProviderProps {
  /**
   * When left out, the bridge on window is used; that may be missing too, and then every send
   * rejects.
   */
  bridge?: MainBridge['updates'] | undefined
  children: ReactNode
}

/** Follows the application's updater for all that shows or asks for updates. */
export function UpdatesProvider({ bridge = window.veskbot?.updates, children }: UpdatesProviderProps) {
  const { peer } = useRpc()
  const [state, setState] = useState<DesktopUpdateState>()
  const [bridgeFailed, setBridgeFailed] = useState(false)
  const [fallback, setFallback] = useState<UpdatesContextValue['fallback']>({ busy: false, failed: false })
  const [holds, setHolds] = useState(0)
  // Number of the latest check by the peer, kept in a ref as it must not cause a render.
  const checks = useRef(0)
  // A build under development has an updater that never finds anything.
  const isFallback = state ? state.reason === 'dev' : bridgeFailed

  // Rejects instead of throwing, so a missing bridge takes the same path as a failing one.
  const send = useCallback(
    (action: DesktopUpdateAction['action']): Promise<DesktopUpdateState> =>
      bridge ? bridge.run(action) : Promise.reject(new Error('updates_unavailable')),
    [bridge],
  )
  // Never rejects, so callers may ignore the promise. The answer itself is dropped: what changed
  // has to arrive through onState.
  const run = useCallback(
    (action: DesktopUpdateAction['action']): Promise<void> =>
      send(action).then(() => setBridgeFailed(false), () => setBridgeFailed(true)),
    [send],
  )

  useEffect(() => {
    // Subscribes before asking, so that no change between the two is missed.
    const unsubscribe = bridge?.onState(setState)
    let current = true
    send('state').then(
      // A state that was pushed meanwhile is newer.
      (answer) => current && setState((pushed) => pushed ?? answer),
      () => current && setBridgeFailed(true),
    )
    return () => {
      current = false
      unsubscribe?.()
    }
  }, [bridge, send])

  const askBrain = useCallback(async (): Promise<void> => {
    const check = (checks.current += 1)
    setFallback((last) => ({ ...last, busy: true, failed: false }))
    const result = await checkUpdates(peer).catch(() => undefined)
    // Only the latest check may settle the fallback. If a second starts while the first is
    // running, the first finds 1 against 2 and is ignored.
    if (check === checks.current) setFallback({ busy: false, failed: !result, result })
  }, [peer])

  const holdNotice = useCallback(() => {
    // A count and not a flag: with two holders, the release of one leaves 1 and the notice stays
    // hidden.
    setHolds((count) => count + 1)
    return () => setHolds((count) => count - 1)
  }, [])

  const value = useMemo(
    (): UpdatesContextValue => ({
      state,
      bridgeFailed,
      fallback,
      isFallback,
      run,
      check: isFallback ? askBrain : () => run('check'),
      // Asks afresh for the url. If that fails or finds nothing new, undefined lets openWebsite
      // fall back to the product's home. Without a peer openWebsite throws, and the caller gets to
      // show it.
      openDownload: async () => {
        const result = await checkUpdates(peer).catch(() => undefined)
        await openWebsite(peer, result?.status === 'available' ? result.url : undefined)
      },
      holdNotice,
      noticeHeld: holds > 0,
    }),
    [state, bridgeFailed, fallback, isFallback, run, askBrain, peer, holdNotice, holds],
  )
  return <UpdatesContext value={value}>{children}</UpdatesContext>
}

const CHECK_MS = 25_000

/**
 * Being async, it turns a throw from requirePeer into a rejection, which the callers' catch relies
 * on.
 */
const checkUpdates = async (peer: BrainPeer | undefined): Promise<AppUpdateResult> =>
  requirePeer(peer).call('app.checkUpdates', undefined, { timeoutMs: CHECK_MS })
