/*
 * Hands the discovery calls to the discovery service, fetched anew for each call. A batch of
 * connections is brought over under a batchId, and cancelling with the same id waits for the stop
 * before it answers.
 */
import { services as discoveryOf } from '../../services/discovery/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'connections.discover': () => discoveryOf(brain).scan(),
  'connections.discoverConsent': ({ allow }) => ({ consent: discoveryOf(brain).allow(allow) }),
  'connections.bringOver': async ({ keys, batchId }) => ({ results: await discoveryOf(brain).bringOver(keys, batchId) }),
  'connections.cancelBringOver': async ({ batchId }) => {
    await discoveryOf(brain).stop(batchId)
    return { ok: true }
  },
  'connections.adoptBringOver': ({ key }) => discoveryOf(brain).adopt(key),
  'connections.previewSetup': ({ key }) => discoveryOf(brain).previewSetup(key),
}))
