import { createContext, useContext } from 'react'

/** What of a folder is shown: what isn't committed, what one run changed, or the commits. */
export type ChangesScope = 'uncommitted' | 'turn' | 'history'

/** What the pane is asked to show. */
export interface ChangesRequest {
  scope: ChangesScope
  /** Without one, the last that changed files. */
  runId?: string | undefined
  /** A file of it, whose text is shown at once. */
  path?: string | undefined
}

/** Opens the changes beside the conversation; there inside of one only. */
export const ChangesLinkContext = createContext<((request: ChangesRequest) => void) | undefined>(undefined)

export const useChangesLink = () => useContext(ChangesLinkContext)
