import { randomUUID } from 'node:crypto'

import type { Approval } from '#contract/approvals/approval.ts'
import { userText } from '#platform/models/message.ts'

import type { Brain } from '../../brain.ts'
import { beginReply } from '../../engine/chatOutlet.ts'
import type { RunRequest } from '../../engine/runContext.ts'
import { calls as words } from '../../words/calls.ts'

/** What would go on with a run that ended before the person decided something for it; nothing when that can't be, or makes no sense by now. */
export function continuationOf(
  brain: Brain,
  { runId, botId, conversationId }: Pick<Approval, 'runId' | 'botId' | 'conversationId'>,
  news: string = words.allowedLater,
): RunRequest | undefined {
  const { store } = brain
  const ended = store.runs.get(runId)
  const bot = store.bots.get(botId)
  const topic = conversationId ? store.topics.get(conversationId) : undefined
  if (ended?.kind !== 'chat' || !bot || bot.archivedAt || !topic || topic.archivedAt) return undefined
  const { userMessageId, taskId, cycleId } = ended
  return {
    kind: 'chat',
    bot,
    topicId: topic.id,
    cause: { afterRunId: runId, taskId, cycleId },
    messageId: randomUUID(),
    input: [{ message: userText(news) }],
    outlet: (record) => beginReply(brain, record, userMessageId === null ? {} : { usage: { chatReplyTo: userMessageId } }),
  }
}
