import { type KeyboardEvent, useRef } from 'react'
import { flushSync } from 'react-dom'

import type { Message } from '#contract/chat/message.ts'

import type { Readable } from '../../base/stores/store.ts'
import { isAtEdge } from './caretLine.ts'
import { historyDirection, type HistoryPosition, selectHistory } from './inputHistory.ts'

export interface InputHistory {
  /** Tells whether the key brought back something written before. */
  pressKey: (event: KeyboardEvent<HTMLTextAreaElement>) => boolean
  /** The person writes something of their own again. */
  leave: () => void
}

/** Up and Down bring back what the person wrote in this conversation before. */
export function useInputHistory(conversation: Readable<{ messages: readonly Message[]; conversationId?: string | undefined }>, setText: (text: string) => void): InputHistory {
  const position = useRef<HistoryPosition>(undefined)
  return {
    pressKey(event) {
      const field = event.currentTarget
      const direction = historyDirection(event, field)
      if (!direction) return false
      const { messages, conversationId } = conversation.getSnapshot()
      const found = selectHistory(messages, conversationId, field.value, position.current, direction)
      if (!found || !isAtEdge(field, direction)) return false
      event.preventDefault()
      position.current = found.position
      flushSync(() => setText(found.text))
      const caret = direction === 'up' ? 0 : field.value.length
      field.setSelectionRange(caret, caret)
      return true
    },
    leave: () => (position.current = undefined),
  }
}
