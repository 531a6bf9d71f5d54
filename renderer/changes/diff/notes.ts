import { createContext, type ReactNode } from 'react'

import type { DiffLine } from './parseHunk.ts'

/** What stands at the file that is shown and at its lines, such as comments. The functions are the same while nothing changes. */
export interface DiffNotes {
  /** Above the text, or above what is said in its place. */
  readonly file?: ReactNode
  /** In a line, over its numbers: a button, as a rule. */
  readonly beside?: (line: DiffLine) => ReactNode
  readonly below?: (line: DiffLine) => ReactNode
}

export const DiffNotesContext = createContext<DiffNotes>({})
