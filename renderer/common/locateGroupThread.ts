import type { GroupTaskMethods } from '#contract/groups/taskMethods.ts'

import { waitRpc } from '../base/waitRpc.ts'
import type { Caller } from './caller.ts'
import { firstFound, optional, PAGE, pages } from './owners.ts'

/** A group with very many tasks is searched only so far. */
const MAX_PAGES = 25

export interface ThreadTarget {
  name: 'chat'
  groupId: string
  threadId: string
}

/** Finds the group whose task has this conversation as its thread. */
export function locateGroupThread(
  peer: Caller<Pick<typeof GroupTaskMethods, 'groups.tasks'>>,
  groups: readonly { id: string }[],
  conversationId: string,
  signal: AbortSignal,
): Promise<ThreadTarget | undefined> {
  return firstFound(groups, signal, async ({ id: groupId }) => {
    let searched = 0
    for await (const tasks of pages((before) =>
      waitRpc(() => optional(peer.call('groups.tasks', { groupId, ...before, limit: PAGE })), signal),
    )) {
      if (tasks?.some((task) => task.groupId === groupId && task.threadConversationId === conversationId)) {
        return { name: 'chat', groupId, threadId: conversationId }
      }
      searched += 1
      if (searched === MAX_PAGES) break
    }
    return undefined
  })
}
