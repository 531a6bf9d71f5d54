import { createContext, type ReactNode } from 'react'

import type { DiffLine } from './parseHunk.ts'

/** What stands at the file that is shown and at its lines, such as comments. The functions are the same while nothing changes. */
export interface DiffNotes {
  /** Above the text, or above what is said in its place. */
  readonly file?: ReactNode
  /** In a line, over its numbers: a button, as a rule. */
  readonly beside?: (line: DiffLine) => ReactNode
  readonly below?: (line: DiffLine) => ReactNode
  /** Above the lines: what belongs to some that aren't shown, as they have changed since or are folded away. */
  readonly outside?: (isShown: (version: 'old' | 'new', line: number) => boolean) => ReactNode
}

export const DiffNotesContext = createContext<DiffNotes>({})
