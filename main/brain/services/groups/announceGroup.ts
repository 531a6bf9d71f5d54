import type { Payload } from '#contract/rpc/tables.ts'
import type { Events } from '#contract/events.ts'

import type { Brain } from '../../brain.ts'

export type GroupChange = Payload<Events, 'groups.changed'>['reason']

/** Tells the pages that a group is another than before, in the list of conversations, too. */
export function announceGroup(brain: Brain, groupId: string, reason: GroupChange = 'updated'): void {
  brain.emit('groups.changed', { groupId, reason })
  // The entry of a group that is gone went with it.
  brain.emit('sidebar.changed', reason === 'deleted' ? {} : { conversationKey: `group:${groupId}` })
}
