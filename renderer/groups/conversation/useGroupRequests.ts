import { useMemo } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'

import type { LocalActivityState } from '../../activity/localActivity.ts'
import { type BrainPeer, useRpcEvent } from '../../base/rpc.ts'
import { readUpTo } from '../../base/stores/readUpTo.ts'
import { compareText } from '../../common/compareText.ts'
import { useReading } from '../useReading.ts'

/** What the members asked for in a topic and in the threads of its tasks since then, oldest first; nothing until that is known. */
export function useGroupRequests(
  groupId: string,
  topicId: string | undefined,
  since: string | undefined,
  activity: readonly LocalActivityState[],
): readonly Approval[] | undefined {
  const read = async (peer: BrainPeer, signal: AbortSignal): Promise<Approval[]> => {
    const found = await readUpTo<Approval>(Infinity, (last, limit) =>
      peer.call('approvals.groupTimeline', { groupId, topicId: topicId ?? '', since, before: last?.id, limit }, { signal }))
    return found.toSorted((a, b) => compareText(a.createdAt, b.createdAt) || compareText(a.id, b.id))
  }
  const { data, again } = useReading(since && topicId, read, since)
  useRpcEvent('approval.requested', again)
  useRpcEvent('approval.resolved', again)
  return useMemo(() => {
    // What is heard of an answer comes before the list is read again.
    const heard = new Map(activity.flatMap(({ approvals }) => approvals.map((approval) => [approval.id, approval])))
    return data?.map((request) => heard.get(request.id) ?? request)
  }, [data, activity])
}
