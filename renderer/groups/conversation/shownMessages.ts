import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'

import type { LocalActivityState } from '../../activity/localActivity.ts'
import { quickStarts, withoutQuickStarts } from './quickStarts.ts'
import type { Assignments } from './useAssignments.ts'

/** A member was to begin by itself and was stopped before it did anything. */
const isSilent = (message: Message): boolean =>
  message.role === 'assistant' && message.status === 'aborted' && message.content.trim() === '' && recordedFact(message, 'silentWake') === true

interface Step {
  tool: string
  status: string
  approval?: { status: string } | undefined
}

/** A finished step that a line below its message tells of already. */
function isToldBelow({ batches, collaborations }: Assignments, messageId: string, { tool, status, approval }: Step): boolean {
  if (status !== 'done' || (approval && approval.status !== 'allowed')) return false
  return (tool === 'assign_task' && batches.has(messageId)) || (tool === 'ask_bot' && collaborations.has(messageId))
}

/** Makes the messages as one conversation shows them; each stays the same object until something of it changes. */
export function createShownMessages(): (messages: readonly Message[], assignments: Assignments, readOnly: boolean) => readonly Message[] {
  let before: { assignments: Assignments; readOnly: boolean } | undefined
  let kept = new WeakMap<Message, Message>()
  return (messages, assignments, readOnly) => {
    if (before?.assignments !== assignments || before.readOnly !== readOnly) kept = new WeakMap()
    before = { assignments, readOnly }
    return messages.flatMap((message) => {
      if (isSilent(message)) return []
      const known = kept.get(message) ?? shownMessage(message, assignments, readOnly)
      kept.set(message, known)
      return known
    })
  }
}

function shownMessage(message: Message, assignments: Assignments, readOnly: boolean): Message {
  const { id, tools = [] } = message
  const others = tools.filter((step) => !isToldBelow(assignments, id, step))
  const hasButtons = !readOnly && quickStarts(message).length > 0
  if (others.length === tools.length && !hasButtons) return message
  return { ...message, tools: others, ...(hasButtons && { content: withoutQuickStarts(message) }) }
}

/** What the members do right now, without the same steps. */
export const shownActivity = (members: readonly LocalActivityState[], assignments: Assignments): readonly LocalActivityState[] =>
  members.map((member) => ({ ...member, tools: member.tools.filter((step) => !isToldBelow(assignments, step.messageId, step)) }))
