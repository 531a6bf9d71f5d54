import { createContext, useContext } from 'react'

import type { PreviewSource } from '#contract/preview/methods.ts'

/** A file that somebody wants to look at. */
export interface PreviewTarget {
  /** As its tab says it; its ending decides how it is shown. */
  name: string
  source: PreviewSource
}

/** Opens a file beside the conversation; there inside of one only. */
export const FilePreviewContext = createContext<((target: PreviewTarget) => void) | undefined>(undefined)

export const useFilePreviewLink = () => useContext(FilePreviewContext)
