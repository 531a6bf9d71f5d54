import { services as accountsOf } from '../../services/accounts/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  // Nothing can ask the system yet whether it is the person who wants to see a password.
  'credentials.status': async () => ({ storage: await brain.host.secrets.isAvailable().catch(() => false), reveal: false }),
  'credentials.list': (page) => brain.store.savedAccounts.list(page),
  'credentials.save': (account) => accountsOf(brain).save(account),
  'credentials.delete': ({ id }) => {
    accountsOf(brain).remove(id)
    return { ok: true }
  },
}))
