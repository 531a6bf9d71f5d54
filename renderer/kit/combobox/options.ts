import type { ReactNode } from 'react'

export interface ComboboxOption {
  /** Unique within its list. */
  value: string
  label: string
  /** Title of the section that it stands in. */
  group?: string | undefined
  /** Further words that the search finds it by. */
  keywords?: readonly string[] | undefined
  secondary?: string | undefined
  leading?: ReactNode
  title?: string | undefined
  disabled?: boolean | undefined
  /** Drawn like a placeholder. */
  muted?: boolean | undefined
}
