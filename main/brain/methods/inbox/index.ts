import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'inbox.list': (page) => brain.store.inbox.list(page),
  'inbox.counts': () => brain.store.inbox.counts(),
  'inbox.dismissBackgroundTask': (failure) => {
    if (brain.store.backgroundFailures.clear(failure)) brain.emit('inbox.changed', {})
    return { ok: true }
  },
}))
