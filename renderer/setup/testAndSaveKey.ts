import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { BrainPeer } from '../base/rpc.ts'

/** Saves a key once its provider has answered with it: one that doesn't work replaces none that does. */
export async function testAndSaveKey(brain: BrainPeer, providerId: string, candidate: { apiKey: string } | 'environment'): Promise<void> {
  const test = await brain.call('providers.test', { providerId, candidate })
  if (!test.ok) throw new RpcError(RpcErrorCodes.internal, test.error ?? 'provider_error')
  if (candidate === 'environment') await brain.call('providers.importFromEnv', { providerId })
  else await brain.call('providers.setApiKey', { providerId, ...candidate })
}
