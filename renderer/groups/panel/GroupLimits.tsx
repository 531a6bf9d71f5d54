import { useState } from 'react'

import type { ExecutionLimits } from '#contract/execution/limits.ts'
import type { GroupExecutionSettings } from '#contract/groups/executionMethods.ts'

import { useRpc, useRpcEvent } from '../../base/rpc.ts'
import { useT } from '../../kit/texts.ts'
import { LimitsFold } from '../../profile/LimitsFold.tsx'
import { useReading } from '../useReading.ts'

/** How far the members of a group may go together before they stop and ask. */
export function GroupLimits({ groupId }: { groupId: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { data, failed, again } = useReading(groupId, (brain, signal) => brain.call('groups.execution.get', { groupId }, { signal }))
  useRpcEvent('groups.execution.changed', (changed) => changed.groupId === groupId && again())
  const [saved, setSaved] = useState<GroupExecutionSettings>()
  const settings = saved && (!data || saved.version > data.version) ? saved : data
  const save = async (change: Partial<ExecutionLimits>): Promise<boolean> => {
    if (!peer || !settings) return false
    try {
      setSaved(await peer.call('groups.execution.set', { groupId, expectedVersion: settings.version, limits: { ...settings.limits, ...change } }))
      return true
    } catch {
      // Somebody else may have changed them, and the next try must know that.
      again()
      return false
    }
  }
  return <LimitsFold summary={t('group.sharedLimitsHint')} limits={settings?.limits} failed={failed} reload={again} save={save} />
}
