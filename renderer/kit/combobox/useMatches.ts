import { useMemo } from 'react'

import type { ComboboxOption } from './options.ts'

const MAX_SHOWN = 200

export interface Matches<Option> {
  shown: readonly Option[]
  /** How many more there are. */
  remaining: number
}

/**
 * The options that hold every word of the query, those whose name begins with the first word before the others. The
 * chosen one is shown however many stand before it.
 */
export function useMatches<Option extends ComboboxOption>(options: readonly Option[], query: string, chosen?: string): Matches<Option> {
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
    const shown = ordered.slice(0, MAX_SHOWN)
    const hidden = ordered.slice(MAX_SHOWN).find(({ option }) => option.value === chosen)
    if (hidden) shown.splice(-1, 1, hidden)
    return { shown: shown.map(({ option }) => option), remaining: ordered.length - shown.length }
  }, [index, query, chosen])
}
