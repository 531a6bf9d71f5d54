/*
 * Keeps a list of runners in step with a peer: it reads once at the start and again on each
 * `devices.changed`. Each read aborts the one before it, so only the latest can set the list.
 */
import { useEffect, useState } from 'react'

import type { DeviceEvents, DeviceMethods } from '#contract/remote/methods.ts'
import type { Peer } from '#contract/rpc/peer.ts'

import type { Runner } from './model.ts'

type DevicePeer = Pick<Peer<typeof DeviceMethods, typeof DeviceEvents>, 'call' | 'on'>

const LIMIT_MS = 10_000

/** The paired computers that can run commands; none while they can't be told. */
export function useRunners(peer: DevicePeer | undefined): readonly Runner[] {
  const [runners, setRunners] = useState<readonly Runner[]>([])
  const [read, setRead] = useState(peer)
  // Resetting during render instead of in an effect keeps the former peer's runners from being
  // shown under the new one.
  if (peer && read !== peer) {
    setRead(peer)
    setRunners([])
  }

  useEffect(() => {
    if (!peer) return
    let latest: AbortController | undefined
    const refresh = async (): Promise<void> => {
      latest?.abort()
      const own = (latest = new AbortController())
      const next = await readRunners(peer, AbortSignal.any([own.signal, AbortSignal.timeout(LIMIT_MS)])).catch(() => [])
      // Only its own abort silences a read. One that runs into the time limit or fails still gets
      // here, with an empty list.
      if (!own.signal.aborted) setRunners(next)
    }
    const unsubscribe = peer.on('devices.changed', () => void refresh())
    void refresh()
    return () => {
      unsubscribe()
      latest?.abort()
    }
  }, [peer])
  return runners
}

async function readRunners(peer: DevicePeer, signal: AbortSignal): Promise<Runner[]> {
  const { items } = await peer.call('devices.list', { limit: 100 }, { signal })
  // The target, not the device's own id, identifies a runner from here on.
  return items.flatMap(({ kind, target, revokedAt, name, online }) =>
    kind === 'runner' && target && !revokedAt ? [{ id: target, name, online }] : [],
  )
}
