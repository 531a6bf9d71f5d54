import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import { useRpcEvent } from '../../base/rpc.ts'
import { readUpTo } from '../../base/stores/readUpTo.ts'
import { type Reading, useReading } from '../useReading.ts'

/** Tells when a task of the group may have changed. */
function useTaskNews(groupId: string, hear: (task?: GroupTask) => void): void {
  useRpcEvent('group.task', ({ task }) => task.groupId === groupId && hear(task))
  useRpcEvent('chat.status', (status) => status.groupId === groupId && hear())
  useRpcEvent('groups.changed', (changed) => changed.groupId === groupId && hear())
}

export interface Tasks {
  open: readonly GroupTask[]
  closed: readonly GroupTask[]
  openCount: number
  closedCount: number
}

/** The tasks of a group's current topic, newest first; so many that have ended. */
export function useGroupTasks({ id: groupId, conversationId }: Group, open: number, closed: number): Reading<Tasks> {
  const reading = useReading(conversationId, async (peer, signal) => {
    const list = (section: 'open' | 'closed', count: number): Promise<readonly GroupTask[]> =>
      readUpTo<GroupTask>(count, (last, limit) => peer.call('groups.tasks', { groupId, section, before: last?.id, limit }, { signal }))
    const [{ openCount, closedCount }, opened, ended] = await Promise.all([
      peer.call('groups.tasks.summary', { groupId }, { signal }), list('open', open), closed > 0 ? list('closed', closed) : [],
    ])
    return { open: opened, closed: ended, openCount, closedCount }
  }, `${open} ${closed}`)
  useTaskNews(groupId, reading.again)
  return reading
}

/** How many tasks are open, and whether there were any at all. */
export function useTaskCounts({ id: groupId, conversationId }: Group): { openCount: number; closedCount: number } | undefined {
  const { data, again } = useReading(conversationId, (peer, signal) => peer.call('groups.tasks.summary', { groupId }, { signal }))
  useTaskNews(groupId, again)
  return data
}

const MAX_TASKS = 5000

/** The task whose member works in that thread; null when the topic has none such. */
export function useThreadTask(groupId: string, threadId: string): Reading<GroupTask | null> {
  const reading = useReading(threadId, async (peer, signal) => {
    let found: GroupTask | undefined
    await readUpTo<GroupTask>(MAX_TASKS, async (last, limit) => {
      const page = await peer.call('groups.tasks', { groupId, before: last?.id, limit }, { signal })
      found = page.find(({ threadConversationId }) => threadConversationId === threadId)
      return found ? [] : page
    })
    return found ?? null
  })
  useTaskNews(groupId, (task) => (!task || task.threadConversationId === threadId) && reading.again())
  return reading
}
