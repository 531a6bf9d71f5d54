import { useMemo } from 'react'

import type { GroupTaskSummary } from '#contract/groups/task.ts'

import { type BrainPeer, useRpcEvent } from '../../base/rpc.ts'
import { useReading } from '../useReading.ts'

export type Batch = GroupTaskSummary['batches'][number]
export type Collaboration = GroupTaskSummary['collaborations'][number]

/** What came of each message: the tasks that it led to, and the members that it asked for help. */
export interface Assignments {
  batches: ReadonlyMap<string, Batch>
  collaborations: ReadonlyMap<string, readonly Collaboration[]>
}

/** So many messages are told of at once, and so many collaborations. */
const MAX_ASKED = 200

/** Follows what came of these messages. What is known stays while more of them come. */
export function useAssignments(groupId: string, conversationId: string | undefined, messageIds: readonly string[]): Assignments {
  const { data, again } = useReading(messageIds.length > 0 ? conversationId : undefined, async (peer, signal) => {
    const parts: GroupTaskSummary[] = []
    for (let start = 0; start < messageIds.length; start += MAX_ASKED) {
      parts.push(await readSummary(peer, groupId, messageIds.slice(start, start + MAX_ASKED), signal))
    }
    return { batches: parts.flatMap(({ batches }) => batches), collaborations: parts.flatMap(({ collaborations }) => collaborations) }
  }, messageIds.join(' '))
  useRpcEvent('group.task', ({ task }) => task.groupId === groupId && again())
  useRpcEvent('chat.status', (status) => status.groupId === groupId && again())
  return useMemo(
    () => ({
      batches: new Map(data?.batches.map((batch) => [batch.messageId, batch])),
      collaborations: Map.groupBy(data?.collaborations ?? [], ({ messageId }) => messageId),
    }),
    [data],
  )
}

/** An answer that is full may lack some, which smaller questions bring. */
async function readSummary(peer: BrainPeer, groupId: string, messageIds: readonly string[], signal: AbortSignal): Promise<GroupTaskSummary> {
  const summary = await peer.call('groups.tasks.summary', { groupId, messageIds: [...messageIds] }, { signal })
  if (summary.collaborations.length < MAX_ASKED || messageIds.length < 2) return summary
  const middle = Math.ceil(messageIds.length / 2)
  const halves = [await readSummary(peer, groupId, messageIds.slice(0, middle), signal), await readSummary(peer, groupId, messageIds.slice(middle), signal)]
  return { ...summary, collaborations: halves.flatMap(({ collaborations }) => collaborations) }
}
