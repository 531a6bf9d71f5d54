import { createContext, useContext } from 'react'

/** What the pane is asked to show. Other scopes than one run's work will stand beside it. */
export interface ChangesRequest {
  scope: 'turn'
  runId: string
  /** A file of it, whose text is shown at once. */
  path?: string | undefined
}

/** Opens the changes beside the conversation; there inside of one only. */
export const ChangesLinkContext = createContext<((request: ChangesRequest) => void) | undefined>(undefined)

export const useChangesLink = () => useContext(ChangesLinkContext)
