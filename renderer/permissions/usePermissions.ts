import { useCallback, useEffect, useRef, useState } from 'react'

import type { Permissions, PermissionsSet } from '#contract/permissions/settings.ts'

import { type BrainPeer, isDisconnected, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'

export type PermissionChange = Pick<PermissionsSet, 'levels' | 'network'>

export interface PermissionState {
  /** As they are stored; nothing until they have been read. */
  data: Permissions | undefined
  /** The latest reading or change failed. */
  error: boolean
  connected: boolean
  /** True when the change was stored. */
  save: (change: PermissionChange) => Promise<boolean>
  refresh: () => void
}

/** The permissions of one Bot or, without one, those that every Bot begins with. Whoever shows another Bot begins anew. */
export function usePermissions(botId?: string): PermissionState {
  const { peer } = useRpc()
  const [data, setData] = useState<Permissions>()
  const [error, setError] = useState(false)
  const asked = useRef(0)
  const shown = useRef(0)

  /** What was asked for earlier never takes the place of what was asked for later. */
  const ask = useCallback(async (request: (brain: BrainPeer) => Promise<Permissions>): Promise<boolean> => {
    const number = ++asked.current
    try {
      const answer = await request(requirePeer(peer))
      if (number > shown.current) {
        shown.current = number
        setData(answer)
        setError(false)
      }
      return true
    } catch (failure) {
      if (!isDisconnected(failure)) setError(true)
      return false
    }
  }, [peer])
  const refresh = useCallback(() => void ask((brain) => brain.call('permissions.get', botId === undefined ? undefined : { botId })), [ask, botId])

  useEffect(() => {
    if (peer) refresh()
  }, [peer, refresh])
  useRpcEvent('permissions.changed', (changed) => {
    // A Bot inherits what changes for all.
    if (!changed.groupId && (!changed.botId || changed.botId === botId)) refresh()
  })
  return {
    data,
    error,
    connected: peer !== undefined,
    save: (change) => ask((brain) => brain.call('permissions.set', { ...change, ...(botId !== undefined && { botId }) })),
    refresh,
  }
}
