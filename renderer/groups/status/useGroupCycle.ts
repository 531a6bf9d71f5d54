import type { GroupCycle } from '#contract/groups/cycle.ts'

import { useRpcEvent } from '../../base/rpc.ts'
import { type Reading, useReading } from '../useReading.ts'

/** How far the members have come with the person's last request by themselves. */
export function useGroupCycle(groupId: string): Reading<GroupCycle> {
  const reading = useReading(groupId, (peer, signal) => peer.call('groups.state', { groupId }, { signal }))
  const follow = (event: { groupId?: string | undefined }): void => {
    if (event.groupId === groupId) reading.again()
  }
  useRpcEvent('groups.changed', follow)
  useRpcEvent('group.paused', follow)
  useRpcEvent('chat.status', follow)
  return reading
}
