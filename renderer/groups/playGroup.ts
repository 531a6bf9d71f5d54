/*
 * Registers ready answers on a brain for everything that the pages of one group ask. Members,
 * group and messages are read from `played` at each call, so a replaced field shows in the next
 * answer. No event is sent, so a page that has already asked must be brought to ask again.
 */
import { DEFAULT_EXECUTION_LIMITS } from '#contract/execution/limits.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'
import type { Group } from '#contract/groups/group.ts'

import type { BrainPeer } from '../base/rpc.ts'

export interface PlayedGroup {
  group: Group
  members: readonly Bot[]
  messages: readonly Message[]
}

/** Answers what the pages ask about one group, for tests and the gallery; what changes in `played` is told from then on. */
export function playGroup(brain: BrainPeer, played: PlayedGroup): void {
  const entry = { pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null }
  brain.handle('bots.list', () => [...played.members])
  brain.handle('groups.list', () => [played.group])
  brain.handle('groups.state', () => ({ rounds: 0, limited: false, handoffs: 0 }))
  brain.handle('groups.execution.get', ({ groupId }) => (
    { groupId, mode: 'execute', limits: DEFAULT_EXECUTION_LIMITS, version: 1, updatedAt: played.group.updatedAt }))
  // Only the topic is looked at; the limit and `before` that `GroupSession` sends along have no
  // effect, so the whole topic comes back at once.
  brain.handle('groups.topics.history', ({ topicId }) => played.messages.filter(({ conversationId }) => conversationId === topicId))
  brain.handle('groups.tasks.summary', () => ({ openCount: 0, closedCount: 0, batches: [], collaborations: [] }))
  brain.handle('sidebar.list', () => ({ entries: [{ ...entry, conversationKey: `group:${played.group.id}` }], groups: [] }))
  brain.handle('approvals.groupTimeline', () => [])
  brain.handle('approvals.pending', () => [])
  brain.handle('chat.runs', () => [])
  brain.handle('chat.notices', () => [])
}
