import { randomUUID } from 'node:crypto'

import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { AgentInput } from '#platform/agent/run.ts'
import { userText } from '#platform/models/message.ts'

import type { Brain } from '../../brain.ts'
import { beginReply } from '../../engine/chatOutlet.ts'
import type { Run } from '../../engine/run.ts'
import type { RunCause, RunRequest } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { groupContext } from './groupContext.ts'

export interface MemberWork extends Pick<RunRequest, 'model' | 'offers' | 'limits'> {
  readonly groupId: string
  /** The member that is to work. */
  readonly botId: string
  /** The task whose thread it works in. Without one it works in the topic itself. */
  readonly taskId?: string
  /** The group's current topic, if no other is named. */
  readonly topicId?: string
  /** What the member reads, as text or with files. It is no message of the topic. */
  readonly input: string | readonly AgentInput[]
  /** Added to what the system prompt says of the group. */
  readonly instructions?: string
  /** "chat" answers a message of the person, "wake" something else. */
  readonly kind?: 'chat' | 'wake'
  /** Why it works: the cycle that it belongs to, the run that it comes from and the like. */
  readonly cause?: Omit<RunCause, 'groupId' | 'taskId'>
  /** Recorded with the reply from its beginning. */
  readonly usage?: Message['usage']
  /** Messages to be stored with the run, which come before the reply. */
  readonly before?: (runId: string) => readonly Message[]
}

/**
 * Lets a member of a group work, and writes what it says into the topic or the task's thread as a message of its own.
 * `ended` of the run tells how it went and what was said. Inside a transaction it begins once that has committed.
 */
export function startMemberWork(brain: Brain, work: MemberWork): Run {
  const { store } = brain
  const { groupId, botId, taskId, input, instructions, kind = 'wake', cause, usage = null, before, model, offers, limits } = work
  const group = store.groups.get(groupId)
  const bot = store.bots.get(botId)
  if (!group || !bot || bot.archivedAt || !group.members.some((member) => member.botId === botId)) {
    throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_member')
  }
  const task = taskId === undefined ? undefined : store.groupTasks.get(taskId)
  if (taskId !== undefined && task?.groupId !== groupId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
  const topicId = task?.threadConversationId ?? work.topicId ?? group.conversationId
  const isThread = store.topics.get(topicId)?.kind === 'thread'
  const role = botId === group.coordinatorBotId ? words.coordinator : words.colleague
  return runs(brain).start({
    kind, bot, topicId,
    ...(model && { model }), ...(offers && { offers }), ...(limits && { limits }),
    cause: { automatic: kind === 'wake', ...cause, groupId, taskId: taskId ?? null },
    messageId: randomUUID(),
    input: typeof input === 'string' ? [{ message: userText(input) }] : input,
    prompt: (sections) => sections.set('veskbot_group_role', [role, instructions].filter(Boolean).join('\n\n')),
    group: async () => groupContext(brain, { groupId, botId, topicId }),
    // What the others said comes with the group's news.
    recall: ({ botId: author, content }) => (author === botId ? { role: 'assistant', content: [{ type: 'text', text: content }] } : undefined),
    outlet: (run) => beginReply(brain, run, { usage, before: before?.(run.id) ?? [], ...(isThread && { threadId: topicId }) }),
  })
}
