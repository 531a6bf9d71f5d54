import { useEffect, useState } from 'react'

import type { ModelInfo } from '#contract/providers/model.ts'
import type { Provider } from '#contract/providers/provider.ts'

import { isDisconnected, useRpc, useRpcEvent } from '../base/rpc.ts'

export interface Catalog {
  /** Those that can answer at the moment. */
  models: readonly ModelInfo[]
  providers: readonly Provider[]
  loading: boolean
  error: boolean
  reload: () => void
}

/** The models to choose from, and whose they are; read again whenever that changes. */
export function useCatalog(): Catalog {
  const { peer } = useRpc()
  const [known, setKnown] = useState<Omit<Catalog, 'reload'>>({ models: [], providers: [], loading: true, error: false })
  const [revision, setRevision] = useState(0)
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('providers.changed', reload)
  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const { signal } = reading
    Promise.all([peer.call('models.list', { availableOnly: true }, { signal }), peer.call('providers.list', undefined, { signal })]).then(
      ([models, providers]) => !signal.aborted && setKnown({ models, providers, loading: false, error: false }),
      // What was known serves until there is something newer.
      (error) => !signal.aborted && !isDisconnected(error) && setKnown((last) => ({ ...last, loading: false, error: true })),
    )
    return () => reading.abort()
  }, [peer, revision])
  return { ...known, reload }
}
