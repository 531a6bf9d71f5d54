import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import type { RunRequest } from '../../engine/runContext.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { GroupView } from './groupContext.ts'

/** A run in the topic of a group belongs to that group, and its Bot knows the others. All other runs stay as they are. */
export function asMember(brain: Brain, request: RunRequest): RunRequest {
  const { store } = brain
  const { bot: { id: botId }, topicId, cause, prompt } = request
  const topic = store.topics.get(topicId)
  const group = topic?.groupId ? store.groups.get(topic.groupId) : undefined
  if (!topic || !group) return request
  // Nobody would see what it does there.
  if (group.archivedAt || !group.members.some((member) => member.botId === botId)) throw new RpcError(RpcErrorCodes.busy, 'group_member_unavailable')
  const taskId = cause?.taskId ?? (topic.kind === 'thread' ? store.groupTasks.forThread(topicId)?.id : undefined) ?? null
  const view = new GroupView(brain, { groupId: group.id, botId, topicId })
  const isCoordinator = botId === group.coordinatorBotId
  return {
    ...request,
    cause: { ...cause, groupId: group.id, taskId, cycleId: cause?.cycleId ?? store.groupCycles.get(group.id)?.cycleId ?? null },
    prompt: (sections) => {
      sections.set('veskbot_group_role', isCoordinator && taskId === null ? words.coordinator : words.colleague)
      prompt?.(sections)
    },
    group: { isCoordinator, context: () => view.read() },
    // What the others said comes with the group's news.
    recall: ({ botId: author, content }) => (author === botId ? { role: 'assistant', content: [{ type: 'text', text: content }] } : undefined),
  }
}
