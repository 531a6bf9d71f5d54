import { SearchRepo } from '#store/search/searchRepo.ts'
import type { Store } from '#store/store.ts'

import { type Ratio, sideBySide, timed } from '../ratio.ts'

const queriesOfKind = 12

const kinds = {
  'two letters': /[a-z]{2}/,
  'three letters': /[a-z]{3}/,
  'two characters': /[\u4E00-\u9FFF]{2}/,
  'three characters': /[\u4E00-\u9FFF]{3}/,
}

/** The first page of a search, against statements that read the same rows straight from the indexes. */
export async function measureSearch(store: Store): Promise<Ratio[]> {
  const search = new SearchRepo(store)
  const texts = store.database.all<{ content: string }>('SELECT content FROM messages ORDER BY id LIMIT 50').map(({ content }) => content)
  const ratios: Ratio[] = []
  for (const [name, pattern] of Object.entries(kinds)) {
    const queries = [...new Set(texts.flatMap((text) => pattern.exec(text) ?? []))].slice(0, queriesOfKind)
    checkPages(store, search, queries.at(-1) ?? '')
    const ours = () => timed(async () => queries.forEach((query) => search.query({ query })))
    const base = () => timed(async () => queries.forEach((query) => readBare(store, query)))
    ratios.push({ name: `Searches for ${name} / the same rows from the indexes`, ...(await sideBySide(20, ours, base)), aim: 2 })
  }
  return ratios
}

/** Paging through must bring each hit once. */
function checkPages({ database }: Store, search: SearchRepo, query: string): void {
  const expected = database.get<{ count: number }>('SELECT count(*) AS count FROM messages WHERE content LIKE ?', `%${query}%`)?.count
  const found = new Set<string>()
  let hits = 0
  for (let cursor: string | null | undefined; cursor !== null; ) {
    const page = search.query({ query, limit: 200, cursor })
    for (const { id } of page.messages) found.add(id)
    hits += page.messages.length
    cursor = page.nextCursor ?? null
  }
  if (found.size !== expected || hits !== expected) throw new Error(`Search for "${query}" found ${hits}, ${found.size} different, of ${expected}`)
}

function readBare({ database }: Store, query: string): void {
  const isShort = Array.from(query).length < 3
  const matches = isShort
    ? 'SELECT DISTINCT doc AS id FROM chat_search_trigrams WHERE term >= ?1 AND term < ?1 || char(0x10FFFF) ORDER BY doc DESC LIMIT 50'
    : 'SELECT rowid AS id FROM chat_search_fts WHERE chat_search_fts MATCH ?1 ORDER BY id LIMIT 50'
  database.all(
    `SELECT messages.* FROM (${matches}) AS found
    CROSS JOIN chat_search_documents AS document ON document.id = found.id
    CROSS JOIN messages ON messages.id = document.message_id`,
    isShort ? query : `body:"${query}"`,
  )
  database.all('SELECT * FROM conversations WHERE title LIKE ? ORDER BY updated_at DESC LIMIT 50', `%${query}%`)
}
