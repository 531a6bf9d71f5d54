/*
 * Keeps the stored search configuration next to a provider that was picked but not stored yet. The
 * configuration is read at the start, with a new peer and after each `providers.changed`. A write
 * goes through `run`: the choice is stored, then agreed to where that is needed, and then read
 * again. The pending provider hides the stored one until a choice is stored, removed or given up.
 */
import { useEffect, useState } from 'react'

import type { SearchChoice, SearchConfig } from '#contract/search/webSearch.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { type BrainPeer, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'
import { failureCode, failureReasonKey } from '../common/failureText.ts'
import { useAction } from '../common/useAction.ts'

type Provider = SearchConfig['provider']

/** The search service that is stored, and the one that the person is about to choose. */
export function useWebSearch() {
  const { peer } = useRpc()
  const { error, run } = useAction()
  // `undefined` means that no answer has come yet and keeps `ready` false; `null` is an answer too
  // and makes it true.
  const [config, setConfig] = useState<SearchConfig | null>()
  const [chosen, setChosen] = useState<Provider>()
  // The number itself means nothing: raising it makes the effect read again.
  const [revision, setRevision] = useState(0)
  useRpcEvent('providers.changed', () => setRevision((now) => now + 1))
  useEffect(() => {
    // Each run of the effect has its own flag, so an answer for an earlier peer or revision is
    // dropped. A read that fails changes nothing.
    let current = true
    peer?.call('search.getConfig').then((stored) => current && setConfig(stored), () => {})
    return () => {
      current = false
    }
  }, [peer, revision])

  /** The choice itself is stored first, and stays so when the agreement fails: then it is asked for again. */
  const store = async (brain: BrainPeer, choice: SearchChoice): Promise<true> => {
    const stored = await brain.call('search.setConfig', choice)
    setConfig(stored)
    setChosen(undefined)
    if (!stored.disclosed) await disclose(brain, stored)
    return true
  }
  const disclose = async (brain: BrainPeer, { provider, ...stored }: SearchConfig): Promise<void> => {
    // Keyless search has nothing to agree to.
    if (provider === 'keyless') return
    // The address goes along only for a configuration that has one.
    await brain.call('search.disclose', { provider, ...('baseUrl' in stored && { expectedEndpoint: stored.baseUrl }) })
    // Read again, since the state still holds the configuration from before the agreement.
    setConfig(await brain.call('search.getConfig'))
  }
  // True only when `store` ran to its end; any other result of `run` counts as not saved, an
  // agreement that failed included.
  const save = async (choice: SearchChoice): Promise<boolean> => (await run(() => store(requirePeer(peer), choice), problemOf)) === true
  return {
    config,
    provider: chosen ?? config?.provider ?? 'keyless',
    ready: peer !== undefined && config !== undefined,
    error,
    save,
    // A service that needs nothing more is stored at once. For the others the choice is only
    // remembered, which brings up their field, and stored when that field calls `save`.
    choose: async (provider: Provider): Promise<void> => {
      setChosen(provider)
      const needsNothing = provider === 'keyless' || provider === 'duckduckgo' || provider === 'bing'
      // Shown as it is stored when that fails.
      if (needsNothing && !(await save({ provider }))) setChosen(undefined)
    },
    agree: () => run(async () => config && disclose(requirePeer(peer), config), problemOf),
    remove: () =>
      run(async () => {
        const brain = requirePeer(peer)
        await brain.call('search.removeConfig')
        setConfig(await brain.call('search.getConfig'))
        setChosen(undefined)
      }, problemOf),
  }
}

/**
 * A failure without a text of its own gets the general one.
 */
const problemOf = (failure: unknown): TextKey => failureReasonKey(failureCode(failure)) ?? 'setup.failed'
