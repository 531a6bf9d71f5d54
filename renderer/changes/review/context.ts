import { createContext } from 'react'

import type { ReviewFinding } from '#contract/changes/review.ts'

export interface ReviewHandle {
  /** Of the conversation's own comments. */
  readonly commentsKey: string
  readonly botName: string
  readonly reviewerName: string
  /** The same list while nothing changes, as each drawn line depends on it. */
  readonly findings: readonly ReviewFinding[]
  /** A message is on its way. */
  readonly busy: boolean
  readonly ignore: (finding: ReviewFinding) => void
  readonly fix: (finding: ReviewFinding) => void
}

/** What is said about the changes that a pane shows. */
export const ReviewContext = createContext<ReviewHandle | undefined>(undefined)
