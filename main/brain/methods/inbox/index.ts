import { defineMethods } from '../handlers.ts'

export const methods = defineMethods(({ store }) => ({
  'inbox.list': (page) => store.inbox.list(page),
  'inbox.counts': () => store.inbox.counts(),
}))
