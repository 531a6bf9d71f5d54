import { useEffect, useState } from 'react'

import type { NetworkProxyConfig } from '#contract/app/network.ts'

import { type BrainPeer, useRpc, useRpcEvent } from './rpc.ts'

/** The proxy that the brain uses; nothing until the brain of this moment has told it. */
export function useNetworkConfig(): NetworkProxyConfig | undefined {
  const { peer } = useRpc()
  const [known, setKnown] = useState<{ peer: BrainPeer; config: NetworkProxyConfig }>()
  useEffect(() => {
    if (!peer) return
    let current = true
    peer.call('network.getConfig').then(
      // A change that was told meanwhile is newer.
      (config) => current && setKnown((last) => (last?.peer === peer ? last : { peer, config })),
      () => {},
    )
    return () => {
      current = false
    }
  }, [peer])
  useRpcEvent('network.changed', (config) => peer && setKnown({ peer, config }))
  return known && known.peer === peer ? known.config : undefined
}
