import { useMemo } from 'react'

import type { ComboboxOption } from './options.ts'

const MAX_SHOWN = 200

export interface Matches<Option> {
  shown: readonly Option[]
  /** How many more there are. */
  remaining: number
}

/** The options that hold every word of the query, those whose name begins with the first word before the others. */
export function useMatches<Option extends ComboboxOption>(options: readonly Option[], query: string): Matches<Option> {
  const index = useMemo(
    () =>
      options.map((option) => ({
        option,
        name: option.label.toLowerCase(),
        text: [option.label, ...(option.keywords ?? [])].join(' ').toLowerCase(),
      })),
    [options],
  )
  return useMemo(() => {
    const words = query.toLowerCase().trim().split(/\s+/)
    const matches = index.filter(({ text }) => words.every((word) => text.includes(word)))
    const first = words[0] ?? ''
    const ordered = [
      ...matches.filter(({ name }) => name.startsWith(first)),
      ...matches.filter(({ name }) => !name.startsWith(first)),
    ]
    return { shown: ordered.slice(0, MAX_SHOWN).map(({ option }) => option), remaining: Math.max(0, ordered.length - MAX_SHOWN) }
  }, [index, query])
}
