/*
 * Takes a message of the person into a group and starts the runs that answer it. recipientsOf
 * settles the conversation and the bots and writes nothing; its result goes to acceptInGroup,
 * which stores the message and starts one run per bot in a single transaction. Whatever doesn't
 * fit is refused with an RpcError that names the reason.
 */
import { randomUUID } from 'node:crypto'

import type { ChatSend, ChatSent } from '#contract/app/chat.ts'
import type { Bot } from '#contract/bots/bot.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { beginReply } from '../../engine/chatOutlet.ts'
import { runs } from '../../engine/runs.ts'
import { type AcceptedMessage, contentOf, insertUserMessage, messageOf } from '../../engine/userMessage.ts'

/** Who answers a message of the person, and where. */
export interface Recipients {
  readonly groupId: string
  readonly topicId: string
  readonly threadId: string | undefined
  readonly bots: readonly Bot[]
}

/** In a task's thread its member answers, elsewhere whoever is named, or else the coordinator. */
export function recipientsOf({ store }: Brain, groupId: string, { topicId: named, threadId, mentions = [] }: ChatSend): Recipients {
  const group = store.groups.get(groupId)
  if (!group || group.archivedAt) return refuse('unknown_group')
  // A thread outranks a named topic, and without either the message goes to the group's main
  // conversation.
  const topicId = threadId ?? named ?? group.conversationId
  const topic = store.topics.get(topicId)
  const task = threadId === undefined ? undefined : store.groupTasks.forThread(threadId)
  // The kind has to match the way the conversation was named: a thread passed as topicId is
  // refused, and so is a thread without a task.
  if (topic?.groupId !== groupId || topic.archivedAt || topic.kind !== (threadId === undefined ? 'group' : 'thread') || (threadId && !task)) return refuse('unknown_topic')
  // In a thread mentions have no effect on who answers. Elsewhere repeated mentions count once, so
  // a, b, a gives two bots.
  const wanted = task ? [task.assigneeBotId] : mentions.length > 0 ? [...new Set(mentions)] : [group.coordinatorBotId]
  const bots = wanted.flatMap((id) => (group.members.some(({ botId }) => botId === id) ? store.bots.get(id) ?? [] : []))
  // One unknown bot refuses the whole message: with three wanted and two found, nobody answers.
  return bots.length === wanted.length ? { groupId, topicId, threadId, bots } : refuse('unknown_member')
}

/** Stores a message together with the runs that are to answer it, or nothing at all. */
export function acceptInGroup(brain: Brain, { groupId, topicId: conversationId, threadId, bots }: Recipients, accepted: AcceptedMessage): ChatSent {
  const { store } = brain
  const { id: userMessageId, message, attachments } = accepted
  // An error anywhere inside, refusals included, undoes the cycle and the rows written so far.
  return store.database.transaction(() => {
    const { quote, text, usage } = contentOf(store, conversationId, accepted)
    // Begun once, outside the loop, so all runs that answer this message share one cycle.
    const cycleId = store.groupCycles.begin(groupId)
    const started = bots.map((bot, index) => {
      const assistantMessageId = randomUUID()
      const run = runs(brain).start({
        kind: 'chat',
        bot,
        topicId: conversationId,
        cause: { userMessageId, cycleId },
        messageId: assistantMessageId,
        input: [{ message: messageOf(text, attachments.flatMap(({ parts }) => parts)), source: userMessageId }],
        outlet: (record) => {
          const question = { id: userMessageId, conversationId, runId: record.id, content: message.text, usage, ...(message.mentions && { mentions: message.mentions }) }
          // Only the first bot's reply brings the user's message along, placed before it. With
          // three bots the question is thus stored once, under the first run's id, and each reply
          // points back to it.
          return beginReply(brain, record, { usage: { chatReplyTo: userMessageId }, before: index === 0 ? [insertUserMessage(store, question, attachments)] : [] })
        },
      })
      return { botId: bot.id, runId: run.id, assistantMessageId }
    })
    const [first] = started
    // An empty list of bots ends here, and the throw takes back the cycle that was just begun.
    if (!first) return refuse('unknown_member')
    return {
      userMessageId, assistantMessageId: first.assistantMessageId, runId: first.runId, conversationId, groupId,
      ...(threadId !== undefined && { threadId }),
      ...(started.length > 1 && { runs: started }),
      ...(quote && { quote }),
      ...(attachments.length > 0 && { attachments: attachments.map(({ metadata }) => metadata) }),
    }
  })
}

function refuse(reason: string): never {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}
