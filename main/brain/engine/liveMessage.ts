import type { Message } from '#contract/chat/message.ts'

import type { Brain } from '../brain.ts'
import { withFinalState } from './additions.ts'
import { runs } from './runs.ts'

/** A stored message as it is: the store is behind on a reply that is being written, and doesn't hear of additions that a crash left waiting. */
export function liveMessage(brain: Brain, message: Message): Message {
  const run = message.runId ? runs(brain).find(message.runId) : undefined
  const content = message.status === 'streaming' ? run?.textOf(message.id) : undefined
  if (content !== undefined) return { ...message, content }
  return run ? message : withFinalState(message)
}
