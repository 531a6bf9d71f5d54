import { IdSchema } from '#contract/common/id.ts'
import type { Message } from '#contract/chat/message.ts'

/**
 * An empty message that only carries further attachments of an earlier reply, which its usage names: neither news for
 * the sidebar nor the end of a run.
 */
export function isDeliveryPage({ id, role, status, content, runId, usage }: Message): boolean {
  if (role !== 'assistant' || status !== 'done' || content !== '' || !runId) return false
  const continued = factsOf(usage).attachmentContinuationOf
  return continued !== id && IdSchema.safeParse(continued).success
}

/** What a message's usage records, by key; nothing when it isn't a record. */
export const factsOf = (usage: Message['usage']): Record<string, Message['usage']> =>
  usage !== null && typeof usage === 'object' && !Array.isArray(usage) ? usage : {}
