/*
 * Reads the catalog of roles and keeps the last good one together with whether the latest reading
 * failed. A new connection, language or revision cancels the running call and starts another. The
 * old catalog stays until the new one arrives, so callers who care about its language have to
 * compare it themselves.
 */
import { useEffect, useState } from 'react'

import type { BuiltinCatalog } from '#contract/builtin/methods.ts'

import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'

export interface BuiltinCatalogState {
  /** The last one read, also when a later reading failed. */
  catalog?: BuiltinCatalog
  error: boolean
  /**
   * True only while there is neither a catalog nor an error, so reading again over a known catalog
   * doesn't count.
   */
  loading: boolean
  reload: () => void
}

/** The roles that Bots can be made from, in the language of the interface. */
export function useBuiltinCatalog(isWanted = true): BuiltinCatalogState {
  const { peer } = useRpc()
  const { language } = useSettings()
  const [known, setKnown] = useState<Pick<BuiltinCatalogState, 'catalog' | 'error'>>({ error: false })
  const [revision, setRevision] = useState(0)
  useEffect(() => {
    if (!peer || !isWanted) return
    const reading = new AbortController()
    const { signal } = reading
    peer.call('builtin.catalog', undefined, { signal }).then(
      (catalog) => !signal.aborted && setKnown({ catalog, error: false }),
      () => !signal.aborted && setKnown((last) => ({ ...last, error: true })),
    )
    // Stops the call and silences both handlers, so a late answer can't overwrite that of a newer
    // reading.
    return () => reading.abort()
  }, [peer, isWanted, language, revision])
  const reload = (): void => {
    // Clearing the error first brings back the loading state if no catalog was ever read.
    setKnown((last) => ({ ...last, error: false }))
    setRevision((now) => now + 1)
  }
  return { ...known, loading: !known.catalog && !known.error, reload }
}
