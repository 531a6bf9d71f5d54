/*
 * Answers search queries from the store, through one repository made along with the table.
 */
import { SearchRepo } from '#store/search/searchRepo.ts'

import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const search = new SearchRepo(brain.store)
  return { 'search.query': (params) => search.query(params) }
})
