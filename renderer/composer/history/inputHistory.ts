import type { KeyboardEvent } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import { saidText } from '#contract/execution/question.ts'

export type HistoryDirection = 'up' | 'down'

/** Where somebody is who looks through what they wrote before. It names messages, since older ones are put before them. */
export interface HistoryPosition {
  conversationId: string
  messageId: string
  /** What stood in the field when they began. */
  draft: string
}

/** A character is being composed, so every key is the input method's. */
export const isComposing = ({ nativeEvent }: KeyboardEvent): boolean => nativeEvent.isComposing || nativeEvent.keyCode === 229

export const shouldSend = (event: KeyboardEvent): boolean => event.key === 'Enter' && !event.shiftKey && !isComposing(event)

export function historyDirection(event: KeyboardEvent, { value, selectionStart, selectionEnd }: HTMLTextAreaElement): HistoryDirection | undefined {
  if (isComposing(event) || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || selectionStart !== selectionEnd) return undefined
  if (event.key === 'ArrowUp' && !value.slice(0, selectionStart).includes('\n')) return 'up'
  return event.key === 'ArrowDown' && !value.slice(selectionEnd).includes('\n') ? 'down' : undefined
}

/** The text to show next, and where that is; without a position the person is back at what they were writing. */
export function selectHistory(
  messages: readonly Message[],
  conversationId: string | undefined,
  text: string,
  position: HistoryPosition | undefined,
  direction: HistoryDirection,
): { text: string; position?: HistoryPosition } | undefined {
  if (conversationId === undefined) return undefined
  const written = messages.filter((message) => message.conversationId === conversationId && isWritten(message))
  const known = position?.conversationId === conversationId ? position : undefined
  const index = written.findIndex(({ id }) => id === known?.messageId)
  if (direction === 'down' && index < 0) return undefined
  if (direction === 'down' && index === written.length - 1) return { text: known?.draft ?? text }
  const next = direction === 'down' ? written[index + 1] : index < 0 ? written.at(-1) : written[index - 1]
  return next && { text: saidText(next), position: { conversationId, messageId: next.id, draft: known?.draft ?? text } }
}

/** A routine writes in the person's place, too. */
const isWritten = (message: Message): boolean =>
  message.role === 'user' && message.content.trim() !== '' && recordedFact(message, 'trigger') === undefined
