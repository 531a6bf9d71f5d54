/*
 * Passes calls about model providers on to the provider service; methods that change something
 * answer with a plain ok once the service is done. The connection test has steps of its own: it
 * settles the endpoint, then the models to try, and hands both to the probe with the caller's
 * signal. A failure in the service reaches the caller in place of the ok.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { services as modelProviders } from '../../services/providers/index.ts'
import { testEndpoint } from '../../services/providers/probe.ts'
import { defineMethods } from '../handlers.ts'

const ok = { ok: true } as const

export const methods = defineMethods((brain) => {
  const { providers } = modelProviders(brain)
  return {
    'providers.list': () => providers.list(),
    'providers.setApiKey': async ({ providerId, apiKey }) => {
      await providers.setApiKey(providerId, apiKey)
      return ok
    },
    'providers.importFromEnv': async ({ providerId }) => {
      await providers.importFromEnv(providerId)
      return ok
    },
    'providers.getConfig': ({ providerId }) => providers.cloudConfig(providerId),
    'providers.setCredentials': async (credentials) => {
      await providers.setCloudCredentials(credentials)
      return ok
    },
    'providers.addModel': ({ providerId, modelId }) => {
      providers.addModel(providerId, modelId)
      return ok
    },
    'providers.removeModel': ({ providerId, modelId }) => {
      providers.removeModel(providerId, modelId)
      return ok
    },
    'providers.remove': ({ providerId, auth }) => {
      providers.remove(providerId, auth)
      return ok
    },
    'providers.test': async ({ providerId, modelId, candidate }, { signal }) => {
      // A candidate tests a key other than by the plain lookup: one given with the call is passed
      // on, while 'environment' passes none. Without a candidate, the provider's id alone decides.
      const endpoint = candidate
        ? await providers.endpointWith(providerId, candidate === 'environment' ? undefined : candidate.apiKey)
        : await providers.endpoint(providerId)
      // Checked before the models are gathered, so a provider without an endpoint costs no
      // listing.
      if (!endpoint) throw new RpcError(RpcErrorCodes.noModel, 'provider_not_configured')
      const models = modelId ? [modelId] : await modelsToTry(brain, providerId)
      // Clouds list no models in a way that would try the account.
      if (models.length === 0 && providers.cloudConfig(providerId)) return { ok: false, error: 'no_model', modelCount: 0 }
      // For a provider without a cloud configuration the list may still be empty here, and the
      // probe gets it as it is.
      return testEndpoint(endpoint, models, signal)
    },
  }
})

/** The one that Bots use comes first. */
async function modelsToTry(brain: Brain, providerId: string): Promise<string[]> {
  // The service lists the models of all providers together, so those of others are dropped here.
  const ids = (await modelProviders(brain).models.list()).flatMap(({ provider, id }) => (provider === providerId ? [id] : []))
  const { defaultModel } = brain.store.settings.get()
  // A Set keeps the place where a value first came in: with default b and the ids a, b, c, the
  // order is b, a, c. The default is tried even if the list lacks it; a default of another
  // provider changes nothing.
  return defaultModel?.provider === providerId ? [...new Set([defaultModel.id, ...ids])] : ids
}
