import { createContext, useContext } from 'react'

import type { Message } from '#contract/chat/message.ts'

import type { Selection } from './selection.ts'
import type { Translations } from './translations.ts'

/** What a conversation lets the person do with its messages. */
export interface MessageActions {
  /** Quotes it in the next message. */
  quote: (message: Message) => void
  forward: (message: Message) => void
  /** Begins the conversation anew from one of the person's messages; missing where that isn't possible. */
  retry?: ((message: Message) => void) | undefined
  selection: Selection
  translations: Translations
}

/** Missing where messages are only shown. */
export const MessageActionsContext = createContext<MessageActions | undefined>(undefined)
export const useMessageActions = (): MessageActions | undefined => useContext(MessageActionsContext)
