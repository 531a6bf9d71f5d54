import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import type { Run } from '../../engine/run.ts'
import type { RunCause, RunRequest } from '../../engine/runContext.ts'
import { startReply } from '../../engine/startReply.ts'

export interface MemberWork extends Pick<RunRequest, 'model' | 'offers' | 'limits'> {
  readonly groupId: string
  /** The member that is to work. */
  readonly botId: string
  /** The task whose thread it works in. Without one it works in the topic itself. */
  readonly taskId?: string
  /** The group's current topic, if no other is named. */
  readonly topicId?: string
  /** What the member reads. It is no message of the topic. */
  readonly input: string
  /** Added to what the system prompt says of the group. */
  readonly instructions?: string
  /** "wake" is an answer to another member's tool call. */
  readonly kind?: 'chat' | 'wake'
  /** Why it works: the cycle that it belongs to, the run whose budget it shares as its parent, and the like. */
  readonly cause?: Omit<RunCause, 'groupId' | 'taskId'>
  /** Recorded with the reply from its beginning. */
  readonly usage?: Record<string, Message['usage']>
}

/**
 * Lets a member of a group work, and writes what it says into the topic or the task's thread as a message of its own.
 * `ended` of the run tells how it went and what was said. Inside a transaction it begins once that has committed.
 */
export function startMemberWork(brain: Brain, { groupId, botId, taskId, topicId, input, instructions, cause, ...work }: MemberWork): Run {
  const { store } = brain
  const group = store.groups.get(groupId)
  const bot = store.bots.get(botId)
  if (!group || !bot || bot.archivedAt || !group.members.some((member) => member.botId === botId)) {
    throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_member')
  }
  const task = taskId === undefined ? undefined : store.groupTasks.get(taskId)
  if (taskId !== undefined && task?.groupId !== groupId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
  return startReply(brain, {
    ...work,
    bot,
    topicId: task?.threadConversationId ?? topicId ?? group.conversationId,
    text: input,
    cause: { automatic: true, ...cause, ...(taskId !== undefined && { taskId }) },
    ...(instructions !== undefined && { prompt: (sections) => sections.set('veskbot_group_work', instructions) }),
  })
}
