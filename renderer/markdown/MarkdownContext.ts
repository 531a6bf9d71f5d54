import { createContext } from 'react'

/** What the links, notes and images in a text have to know about it. */
export interface TextContext {
  /** Makes the names of places in the text unique in the window. */
  prefix: string
  botId: string | undefined
  messageId: string | undefined
  settled: boolean | undefined
}

export const MarkdownContext = createContext<TextContext>({ prefix: '', botId: undefined, messageId: undefined, settled: undefined })
