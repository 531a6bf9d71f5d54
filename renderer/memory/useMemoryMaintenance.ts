/*
 * Reads the maintenance status of one Bot, or of the person if no botId is given, and keeps it
 * fresh. Events and a timer that fires each minute raise a revision, and every new revision starts
 * another reading. The result is stored with the botId it was read for, so a status is not given
 * out for another Bot.
 */
import { useEffect, useState } from 'react'

import type { MemoryMaintenanceStatus } from '#contract/memory/maintenance.ts'

import { useRpc, useRpcEvent } from '../base/rpc.ts'

const REFRESH_MS = 60_000

/** How work on memories goes: that of one Bot, or on what is known of the person. What was known stays while it is read again. */
export function useMemoryMaintenance(botId?: string, enabled = true): MemoryMaintenanceStatus | undefined {
  const { peer } = useRpc()
  const [revision, setRevision] = useState(0)
  const [known, setKnown] = useState<{ botId: string | undefined; status: MemoryMaintenanceStatus | undefined }>()
  const refresh = (): void => setRevision((now) => now + 1)
  useRpcEvent('memory.status.changed', refresh)
  // For a Bot this event does nothing; without one, only the user scope counts.
  useRpcEvent('memory.changed', ({ scope }) => botId === undefined && scope === 'user' && refresh())
  useRpcEvent('settings.changed', refresh)
  useRpcEvent('memory.dream.finished', refresh)
  useEffect(() => {
    if (!peer || !enabled) return
    const timer = setInterval(() => setRevision((now) => now + 1), REFRESH_MS)
    return () => clearInterval(timer)
  }, [peer, enabled])
  useEffect(() => {
    if (!peer || !enabled) return
    const reading = new AbortController()
    const { signal } = reading
    // A real failure drops the status, while an aborted reading leaves it alone.
    peer.call('memory.status', botId === undefined ? {} : { botId }, { signal }).then(
      ({ maintenance }) => setKnown({ botId, status: maintenance }),
      () => signal.aborted || setKnown(undefined),
    )
    return () => reading.abort()
  }, [peer, enabled, botId, revision])
  return enabled && known?.botId === botId ? known?.status : undefined
}
