/*
 * Passes audit queries to the store and returns its answers as they are.
 */
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods(({ store }) => ({
  'audit.list': (query) => store.audit.list(query),
  'audit.counts': (query) => store.audit.counts(query),
}))
