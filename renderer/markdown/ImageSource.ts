import { createContext } from 'react'

/** Whose message a text is: the brain fetches an image on the web only for one that shows it. */
export interface ImageSource {
  botId: string
  messageId: string
}

/** Nothing for a text that is no finished message of a Bot. */
export const ImageSourceContext = createContext<ImageSource | undefined>(undefined)
