import { useEffect, useRef, useState } from 'react'

import type { Permissions, PermissionsSet } from '#contract/permissions/settings.ts'

import { isDisconnected, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'

export type PermissionChange = Omit<PermissionsSet, 'botId' | 'groupId'>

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
  const [{ data, error }, setKnown] = useState<Known>({ number: 0, error: false })
  const [revision, setRevision] = useState(0)
  const asked = useRef(0)
  const refresh = (): void => setRevision((now) => now + 1)

  useEffect(() => {
    const number = ++asked.current
    peer?.call('permissions.get', botId === undefined ? undefined : { botId }).then(
      (answer) => setKnown((last) => newer(last, number, answer)),
      (failure: unknown) => !isDisconnected(failure) && setKnown((last) => ({ ...last, error: true })),
    )
  }, [peer, botId, revision])
  useRpcEvent('permissions.changed', (changed) => {
    // A Bot inherits what changes for all.
    if (!changed.groupId && (!changed.botId || changed.botId === botId)) refresh()
  })
  const save = async (change: PermissionChange): Promise<boolean> => {
    const number = ++asked.current
    try {
      const answer = await requirePeer(peer).call('permissions.set', { ...change, ...(botId !== undefined && { botId }) })
      setKnown((last) => newer(last, number, answer))
      return true
    } catch {
      setKnown((last) => ({ ...last, error: true }))
      return false
    }
  }
  return { data, error, connected: peer !== undefined, save, refresh }
}

interface Known {
  /** Counts the requests, up to the one that brought the data. */
  number: number
  data?: Permissions
  error: boolean
}

/** What was asked for earlier never takes the place of what was asked for later. */
const newer = (last: Known, number: number, data: Permissions): Known => (number > last.number ? { number, data, error: false } : last)
