import { createContext } from 'react'

/** Whose message a text is: the brain fetches an image on the web only for one that shows it. */
export interface ImageSource {
  botId: string
  messageId: string
}

/** Nothing while a message is still written, and null for a text that is none: its images are never shown. */
export const ImageSourceContext = createContext<ImageSource | null | undefined>(undefined)
