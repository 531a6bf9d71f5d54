import { cutText } from '#contract/common/text.ts'

import { logFault } from '../../../log/fault.ts'
import { type Brain, defineService } from '../../brain.ts'
import type { Run, RunResult } from '../../engine/run.ts'
import { runs } from '../../engine/runs.ts'

const MAX_BODY = 300

/** Tells the person outside of the program's windows that a Bot is done, where they want that. */
export const services = defineService((brain) => {
  const unsubscribe = runs(brain).onEnded(({ run, result }) => {
    notify(brain, run, result).catch((error: unknown) => logFault(brain, { module: 'run', event: 'completion_not_notified', runId: run.id }, error))
  })
  brain.onStop(async () => unsubscribe())
  return {}
})

async function notify({ store, host, stopping }: Brain, { botId, topicId: conversationId, kind, outlet: { messageId } }: Run, { status, text }: RunResult): Promise<void> {
  // Whoever stopped it knows, and whatever waits for an answer tells that itself.
  if (status === 'aborted' || kind === 'subtask' || messageId === undefined || stopping.aborted) return
  const bot = store.bots.get(botId)
  const body = cutText(text.replace(/\s+/g, ' ').trim(), MAX_BODY)
  if (!bot || !body || !store.botHooks.get(botId).notifyOnCompletion || store.topics.isInternal(conversationId)) return
  await host.notify({ title: cutText(bot.name, 200), body, botId, conversationId, messageId }, stopping)
}
