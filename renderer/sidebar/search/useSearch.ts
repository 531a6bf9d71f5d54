/*
 * Waits for a pause in typing, then asks for the first page of results; `more` adds the next page
 * to what is there. The progress is stored with the text it belongs to, so a changed text hides
 * the old answer at once. A change of text or peer, or unmounting, stops the timer and aborts the
 * reading under way.
 */
import { useCallback, useEffect, useRef, useState } from 'react'

import type { Methods } from '#contract/methods.ts'
import type { Result } from '#contract/rpc/tables.ts'

import { useRpc } from '../../base/rpc.ts'

export type Found = Result<Methods, 'search.query'>

export interface Search {
  /** What was found so far; nothing until the first answer to this text. */
  found?: Found
  isSearching: boolean
  failed: boolean
  /** Reads further messages. */
  more: () => void
}

const PAUSE_MS = 120
const PAGE = 50

interface Progress {
  query: string
  found?: Found
  isSearching: boolean
  failed: boolean
}

/** Searches for a text as it is typed. An answer to an earlier text is never shown. */
export function useSearch(text: string): Search {
  const { peer } = useRpc()
  const query = text.trim()
  const [progress, setProgress] = useState<Progress>({ query: '', isSearching: false, failed: false })
  const isCurrent = progress.query === query
  const reading = useRef<AbortController>(undefined)

  // Without `known` it reads the first page, with it the page after its cursor, keeping the
  // earlier results visible meanwhile. The timer calls it without an argument.
  const read = useCallback((known?: Found): void => {
    // Each reading keeps its own signal, so a late answer is judged by its own abort and not by
    // that of a newer reading.
    const { signal } = (reading.current = new AbortController())
    setProgress({ query, isSearching: true, failed: false, ...(known && { found: known }) })
    // Without a peer nothing is sent and the state stays at searching. `read` changes with the
    // peer, so the effect starts again when one arrives.
    peer?.call('search.query', { query, limit: PAGE, ...(known?.nextCursor && { cursor: known.nextCursor }) }, { signal }).then(
      (page) => !signal.aborted && setProgress({ query, isSearching: false, failed: false, found: known ? joined(known, page) : page }),
      () => !signal.aborted && setProgress({ query, isSearching: false, failed: true, ...(known && { found: known }) }),
    )
  }, [peer, query])

  useEffect(() => {
    if (!query) return
    const timer = setTimeout(read, PAUSE_MS)
    return () => {
      clearTimeout(timer)
      reading.current?.abort()
    }
  }, [query, read])

  // During the pause the stored progress still belongs to the earlier text, so a search without
  // results is reported in its place.
  const { found, isSearching, failed } = isCurrent ? progress : { found: undefined, isSearching: true, failed: false }
  return {
    ...(found && { found }),
    isSearching,
    failed,
    more: () => {
      // The check keeps a second click from asking for the same page again. After a failure the
      // cursor is still there, so another click repeats that page.
      if (found?.nextCursor && !isSearching) read(found)
    },
  }
}

/** Only messages come in several pages. */
function joined(known: Found, page: Found): Found {
  // Keeps the order and drops what is already listed: ids 1, 2 followed by 2, 3 give 1, 2, 3.
  const unlisted = <Item extends { id: string }>(listed: readonly Item[], news: readonly Item[]): Item[] => {
    const ids = new Set(listed.map(({ id }) => id))
    return [...listed, ...news.filter(({ id }) => !ids.has(id))]
  }
  return {
    ...known,
    messages: unlisted(known.messages, page.messages),
    conversations: unlisted(known.conversations ?? [], page.conversations ?? []),
    nextCursor: page.nextCursor ?? null,
  }
}
