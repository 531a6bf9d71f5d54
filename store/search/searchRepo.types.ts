import type * as z from 'zod'

import type { SearchMethods } from '#contract/search/methods.ts'

type Query = (typeof SearchMethods)['search.query']

/** Finds Bots and groups by name, topics by title and messages by content, newest first. */
export interface SearchRepo {
  query(params: z.input<Query['params']>): z.output<Query['result']>
}

/** The part of a text around its first match. */
export type BuildSnippet = (content: string, query: string) => string
