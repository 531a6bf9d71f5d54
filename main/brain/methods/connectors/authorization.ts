/*
 * Starts, awaits and cancels the sign-in of a connector. Starting goes through authorize, while
 * the other two find the sign-in by its authorizationId in the signIns of the connectors service,
 * which all three share.
 */
import { authorize } from '../../services/connectors/authorize.ts'
import { services as connectorsOf } from '../../services/connectors/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'connectors.authorize': (order) => authorize(brain, connectorsOf(brain), order),
  'connectors.cancelAuthorization': async ({ authorizationId }) => {
    await connectorsOf(brain).signIns.cancel(authorizationId)
    return { ok: true }
  },
  'connectors.waitAuthorization': async ({ authorizationId }) => ({ status: await connectorsOf(brain).signIns.wait(authorizationId) }),
}))
