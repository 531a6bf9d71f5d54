/*
 * Lists user secrets straight from the store, while setting and removing them goes through the
 * secrets service.
 */
import { services as secretsOf } from '../../services/secrets/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'secrets.list': (page) => brain.store.userSecrets.list(page),
  'secrets.set': async (change) => ({ secret: await secretsOf(brain).set(change) }),
  'secrets.delete': (secret) => {
    secretsOf(brain).remove(secret)
    return { ok: true }
  },
}))
