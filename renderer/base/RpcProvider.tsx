/*
 * Holds the connection to the brain and gives its peer, status and latest navigation request to
 * the tree. A port from the preload bridge becomes a new peer, while status messages on the window
 * tell when the brain is gone. Both paths share drop, which tears down the current peer, so at
 * most one is alive.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'

import type { UiNavigation } from '#contract/app/navigation.ts'
import { EventEnvelopeSchema, Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import type { BrainStatus } from '#contract/wire/status.ts'

import { businessPort } from './businessPort.ts'
import { type BrainPeer, RpcContext } from './rpc.ts'
import { disposeStores } from './stores/perPeer.ts'

/** Keeps one peer to the brain, for as long as the process gives the page a port. */
export function RpcProvider({ children }: { children: ReactNode }) {
  const [{ peer, state }, setConnection] = useState<{ peer?: BrainPeer; state: BrainStatus }>({ state: 'starting' })
  const [navigation, setNavigation] = useState<UiNavigation>()

  useEffect(() => {
    // Does nothing until a port arrives, so the callers below need not ask whether there is a
    // peer.
    let drop = (): void => {}

    const receiveStatus = ({ source, data }: MessageEvent<unknown>): void => {
      if (source !== window || typeof data !== 'object' || !data || !('type' in data) || data.type !== 'veskbot:status') return
      const envelope = EventEnvelopeSchema.safeParse('envelope' in data ? data.envelope : undefined).data
      if (envelope?.method !== 'brain.status') return
      const { state: reported } = envelope.params.payload
      if (reported !== 'ready') drop()
      // Ready keeps the peer that is there; each other status replaces the whole object and so
      // removes the peer that was just disposed.
      setConnection((current) => (reported === 'ready' ? { ...current, state: reported } : { state: reported }))
    }

    window.addEventListener('message', receiveStatus)
    const unsubscribe = window.veskbot?.onPort((port, { scheduled }) => {
      // The old peer goes before its successor is made.
      drop()
      const next = createPeer(businessPort(port, scheduled), { methods: Methods, events: Events })
      const stopNavigation = next.on('ui.navigate', setNavigation)
      drop = () => {
        // Resetting first makes a second call harmless, for instance when a status message is
        // followed by the unmount.
        drop = () => {}
        stopNavigation()
        next.dispose()
        disposeStores(next)
        port.close()
      }
      setConnection({ peer: next, state: 'ready' })
    })
    return () => {
      unsubscribe?.()
      window.removeEventListener('message', receiveStatus)
      drop()
    }
  }, [])

  const consumeNavigation = useCallback((consumed: UiNavigation) => {
    // Compares by identity, so a request that arrived while the earlier one was handled is not
    // cleared with it.
    setNavigation((current) => (current === consumed ? undefined : current))
  }, [])
  const value = useMemo(
    () => ({ peer, state, navigation, consumeNavigation, registerSkillDrop: window.veskbotSkillDrop }),
    [peer, state, navigation, consumeNavigation],
  )
  return <RpcContext value={value}>{children}</RpcContext>
}
