/*
 * Keeps the mode of a group in step with the brain and lets the person change it. Settings come
 * from a reading, from change events and from the answer to a change; of those for this group, the
 * one with the highest version counts.
 */
import { useState } from 'react'

import type { GroupExecutionSettings } from '#contract/groups/executionMethods.ts'

import { requirePeer, useRpc, useRpcEvent } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import type { ModeControl } from '../../composer/mode/ModeSwitch.tsx'
import { useReading } from '../useReading.ts'

const LIMIT_MS = 10_000

export interface GroupModeControl extends ModeControl {
  failed: boolean
  retry: () => void
}

/** Whether the members act or only plan, which holds for the whole group. */
export function useGroupMode(groupId: string): GroupModeControl {
  const { peer } = useRpc()
  // May still hold another group's settings after groupId changes, which is why the group is
  // compared before use. With version 4 read and 5 heard, 5 wins.
  const [heard, setHeard] = useState<GroupExecutionSettings>()
  const { data, failed, again } = useReading(groupId, (brain, signal) => brain.call('groups.execution.get', { groupId }, { signal, timeoutMs: LIMIT_MS }))
  const { busy, error, setError, run } = useAction()
  useRpcEvent('groups.execution.changed', (changed) => changed.groupId === groupId && setHeard(changed))

  // An answer may come after the news of a later change.
  const current = [data, heard].filter((each) => each?.groupId === groupId).toSorted((a, b) => (b?.version ?? 0) - (a?.version ?? 0))[0]
  return {
    mode: current?.mode ?? 'execute',
    ready: peer !== undefined && current !== undefined && !busy && !error,
    failed: failed || error !== undefined,
    retry() {
      setError(undefined)
      again()
    },
    // Sends the version the choice was based on, and takes the answer over without waiting for the
    // event.
    change(mode) {
      if (!current) return
      void run((signal) =>
        requirePeer(peer).call('groups.execution.set', { groupId, expectedVersion: current.version, mode }, { signal, timeoutMs: LIMIT_MS }),
      ).then((changed) => changed && setHeard(changed))
    },
  }
}
