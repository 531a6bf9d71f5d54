import type { CustomConnection, CustomProvider } from '#contract/providers/customProvider.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { BrainPeer } from '../base/rpc.ts'
import type { ModelOffer } from './modelOffer.ts'

interface Endpoint extends Omit<CustomConnection, 'baseUrl'>, Pick<CustomProvider, 'id' | 'compat'> {
  /** As the person wrote it. */
  address: string
  /** Else it is called after its address. */
  name?: string
}

/** Asks an endpoint for its models. Nothing is saved until one of them is chosen. */
export async function connectEndpoint(brain: BrainPeer, { address, id, name, compat, ...access }: Endpoint): Promise<ModelOffer> {
  const url = webAddress(address)
  const connection = { ...access, baseUrl: url.href.replace(/\/$/, '') }
  const { models } = await brain.call('customProviders.fetchModels', connection)
  let savedId = id
  return {
    models: models.map((model) => ({ id: model.id, name: model.id })),
    async prepare(current, model) {
      const saved = await current.call('customProviders.upsert', {
        ...connection,
        name: name ?? url.host,
        models: models.some((offered) => offered.id === model) ? models : [...models, { id: model }],
        ...(compat && { compat }),
        ...(savedId !== undefined && { id: savedId }),
      })
      // Another choice changes this provider and makes no second one.
      savedId = saved.id
      return { provider: saved.id, id: model }
    },
  }
}

function webAddress(text: string): URL {
  const url = URL.parse(text.trim())
  if (!url || !/^https?:$/.test(url.protocol)) throw new RpcError(RpcErrorCodes.invalidParams, 'address_invalid')
  return url
}
