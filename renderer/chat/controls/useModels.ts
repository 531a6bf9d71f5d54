import { useEffect, useState } from 'react'

import type { ModelInfo } from '#contract/providers/model.ts'

import { useRpc, useRpcEvent } from '../../base/rpc.ts'

/** The models that can answer at the moment; nothing until they are known. */
export function useModels(): readonly ModelInfo[] | undefined {
  const { peer } = useRpc()
  const [models, setModels] = useState<readonly ModelInfo[]>()
  const [revision, setRevision] = useState(0)
  useRpcEvent('providers.changed', () => setRevision((now) => now + 1))
  useEffect(() => {
    const reading = new AbortController()
    // The last list serves until there is a newer one.
    peer?.call('models.list', { availableOnly: true }, { signal: reading.signal }).then(setModels, () => {})
    return () => reading.abort()
  }, [peer, revision])
  return models
}
