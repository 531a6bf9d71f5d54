/*
 * Reads and changes the network settings and tries out the proxy in them. A test first needs a
 * proxy that is on and has an address, then a network that gets ready; a failure of either comes
 * back as an answer with a reason, not as an error.
 */
import { knownProvider } from '#platform/models/providers.ts'

import type { Brain } from '../../brain.ts'
import { services as networkOf } from '../../services/network/index.ts'
import { testProxy } from '../../services/network/proxyTest.ts'
import { services as modelProviders } from '../../services/providers/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const network = networkOf(brain)
  return {
    'network.getConfig': () => network.config(),
    'network.setConfig': (change) => network.set(change),
    'network.test': async (_, { signal }) => {
      const { enabled, address } = network.config()
      if (!enabled || !address) return { ok: false, reason: 'disabled', address }
      try {
        await network.ready()
      } catch {
        return { ok: false, reason: 'credentials_unavailable', address }
      }
      return testProxy(address, await destination(brain), signal)
    },
  }
})

/** What the proxy is there for: the provider of the default model, or another one while none is chosen. */
async function destination(brain: Brain): Promise<string> {
  const provider = brain.store.settings.get().defaultModel?.provider
  // A provider whose endpoint can't be looked up counts as none, so a broken default model doesn't
  // keep the proxy from being tested.
  const endpoint = provider === undefined ? undefined : await modelProviders(brain).providers.endpoint(provider).catch(() => undefined)
  return endpoint?.baseUrl ?? knownProvider('openai')?.baseUrl ?? ''
}
