/*
 * Asks the peer why the given models can't answer, and joins its reply with what the catalog
 * lists. The models become a string key that drives the effect, and the answer is stored with the
 * key it was asked for, so a render only uses an answer that belongs to its own models. A chat
 * that ends or fails raises `revision`, which asks again after a short wait.
 */
import { useEffect, useState } from 'react'

import type { ModelHealthReason } from '#contract/providers/model.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'

import { useRpc, useRpcEvent } from '../base/rpc.ts'
import { modelKey } from '../common/modelKey.ts'
import type { Catalog } from '../common/useCatalog.ts'

export type HealthProblem = 'auth_failed' | 'no_provider' | 'model_not_found'

/** Many replies may end together. */
const SETTLE_MS = 150

/** Why each of these models can't answer now; nothing for one that can. */
export function useModelHealth(catalog: Catalog, ...models: readonly (ModelPreference | undefined)[]): (HealthProblem | undefined)[] {
  const { peer } = useRpc()
  const [revision, setRevision] = useState(0)
  const [answer, setAnswer] = useState<{ key: string; reasons: readonly (ModelHealthReason | null)[] }>()
  const asked = models.flatMap((model) => (model ? [{ provider: model.provider, id: model.id }] : []))
  // The rest parameter is a new array on each render; as a string it stays equal until a provider
  // or an id changes, so the effect doesn't run every time.
  const key = JSON.stringify(asked)
  const changed = (): void => setRevision((now) => now + 1)
  useRpcEvent('chat.done', changed)
  useRpcEvent('chat.error', changed)

  useEffect(() => {
    const asking = new AbortController()
    const timer = setTimeout(() => {
      const wanted = JSON.parse(key) as typeof asked
      peer?.call('models.health', { models: wanted }, { signal: asking.signal }).then(
        (reasons) => setAnswer({ key, reasons }),
        // The lists still tell what is there.
        () => !asking.signal.aborted && setAnswer(undefined),
      )
    }, SETTLE_MS)
    // Clearing the timer folds a burst of changes into one call, 150 ms after the last. Once
    // aborted, a call that fails leaves the present answer alone.
    return () => {
      clearTimeout(timer)
      asking.abort()
    }
  }, [peer, key, revision, catalog.providers])

  const reasons = answer?.key === key ? answer.reasons : []
  return models.map((model) => {
    if (!model || catalog.loading || catalog.error) return undefined
    // Looked up by key and not by place, since undefined models are left out of `asked`: for
    // `(undefined, B)`, B is at 1 in `models` but at 0 in the reply.
    const reason = reasons[asked.findIndex((one) => modelKey(one) === modelKey(model))]
    // Comes before the reasons, so a provider that isn't configured is named even when an older
    // answer says something else.
    if (!catalog.providers.some(({ id, configured }) => configured && id === model.provider)) return 'no_provider'
    if (reason === 'auth_failed' || reason === 'model_not_found') return reason
    return catalog.models.some((one) => modelKey(one) === modelKey(model)) ? undefined : 'model_not_found'
  })
}
