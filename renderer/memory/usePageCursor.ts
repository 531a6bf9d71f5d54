import { useState } from 'react'

/** Where in a long list the person is, with the way back. */
export interface PageCursor {
  /** The entry after which the page starts; none on the first one. */
  before: string | undefined
  next: (after: string) => void
  previous: () => void
  reset: () => void
}

export function usePageCursor(): PageCursor {
  const [starts, setStarts] = useState<readonly string[]>([])
  return {
    before: starts.at(-1),
    next: (after) => setStarts((now) => [...now, after]),
    previous: () => setStarts((now) => now.slice(0, -1)),
    reset: () => setStarts([]),
  }
}
