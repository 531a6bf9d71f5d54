import { createContext, useContext } from 'react'

import type { Message } from '#contract/chat/message.ts'

import type { Selection } from './selection.ts'
import type { Translations } from './translations.ts'

/** What a conversation lets the person do with its messages. */
export interface MessageActions {
  /** Quotes it in the next message. */
  quote: (message: Message) => void
  selection: Selection
  translations: Translations
}

/** Missing where messages are only shown. */
export const MessageActionsContext = createContext<MessageActions | undefined>(undefined)
export const useMessageActions = (): MessageActions | undefined => useContext(MessageActionsContext)
