/*
 * Reads and changes the web search configuration through its service. Reading and choosing answer
 * with what the service returns, disclosing and removing with a plain ok.
 */
import { services as webSearchOf } from '../../services/webSearch/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const search = webSearchOf(brain)
  return {
    'search.getConfig': () => search.config(),
    'search.setConfig': (choice) => search.choose(choice),
    'search.disclose': ({ provider, expectedEndpoint }) => {
      search.disclose(provider, expectedEndpoint)
      return { ok: true }
    },
    'search.removeConfig': () => {
      search.remove()
      return { ok: true }
    },
  }
})
