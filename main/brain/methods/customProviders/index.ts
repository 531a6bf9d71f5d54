/*
 * Fetches the models an endpoint offers, and reads, saves and completes custom providers.
 * Connection details sent by the caller pass through withPlainAddress before they are used or
 * saved, while a saved provider is named by its id and its endpoint comes from the providers
 * service.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { resolveCapabilities } from '../../services/providers/capabilities.ts'
import { services as modelProviders } from '../../services/providers/index.ts'
import { fetchModels } from '../../services/providers/probe.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { providers } = modelProviders(brain)
  return {
    'customProviders.fetchModels': (connection, { signal }) => fetchModels(withPlainAddress(connection), signal),
    'customProviders.fetchSavedModels': async ({ providerId }, { signal }) => {
      const endpoint = await providers.endpoint(providerId)
      // Without an endpoint there is nothing to ask, so the call ends before any request.
      if (!endpoint) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_provider')
      return fetchModels(endpoint, signal)
    },
    'customProviders.get': ({ providerId }) => providers.customInfo(providerId),
    'customProviders.upsert': async (provider) => ({ id: await providers.upsertCustom(withPlainAddress(provider)) }),
    'customProviders.resolveModels': async ({ models }) => ({ models: await resolveCapabilities(models) }),
  }
})

/** An address is stored and shown in the clear, and no request takes a name and password from it. */
function withPlainAddress<Endpoint extends { readonly baseUrl: string }>(endpoint: Endpoint): Endpoint {
  // An address that cannot be parsed makes URL throw here, so it is neither used nor saved.
  const { username, password } = new URL(endpoint.baseUrl)
  // Either part alone is enough to refuse. Otherwise the endpoint goes back unchanged.
  if (username || password) throw new RpcError(RpcErrorCodes.invalidParams, 'address_with_password')
  return endpoint
}
