/*
 * Compares what an image source claims with the stored run and message, and hands both back when
 * they agree. The two small helpers tell whether a Bot may still make images and which attachments
 * of a message are images.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'
import type { Run } from '#contract/runs/run.ts'

import type { Store } from '../store.ts'
import type { ImageSource } from './imageArtifact.ts'

/** The run that made images, and its reply; nothing when they aren't what the source says. */
export function findImageSource(store: Store, source: ImageSource): { run: Run; reply: Message } | undefined {
  // An absent group, task or cycle counts as null here: the run must hold null there too, as
  // undefined would fail the strict comparison.
  const { runId, messageId, botId, conversationId, groupId = null, taskId = null, cycleId = null } = source
  const run = store.runs.get(runId)
  const reply = store.messages.get(messageId)
  if (!run || !reply) return undefined
  // The link must hold both ways: the run names the reply, and the reply names the run.
  const isRun = run.messageId === messageId && run.botId === botId && run.conversationId === conversationId
  const isPlace = run.groupId === groupId && run.taskId === taskId && run.cycleId === cycleId
  const isReply =
    reply.runId === runId &&
    reply.botId === botId &&
    reply.conversationId === conversationId &&
    reply.role === 'assistant'
  return isRun && isPlace && isReply ? { run, reply } : undefined
}

export const isActiveImageBot = (bot: Bot | undefined): bot is Bot => bot?.category === 'image' && !bot.archivedAt

export const imageIds = ({ attachments = [] }: Message): string[] =>
  attachments.filter(({ kind }) => kind === 'image').map(({ id }) => id)
