/*
 * Takes short and longer search texts from the stored messages, in both scripts, and times
 * SearchRepo on them against handwritten SQL. The way each plain search goes is settled before the
 * timing starts, so only its statements count. A separate check pages through whole results and
 * throws if they differ from a simple scan.
 */
import { SearchRepo } from '#store/search/searchRepo.ts'
import type { Store } from '#store/store.ts'

import { type Ratio, sideBySide, timed } from '../ratio.ts'

const queriesOfKind = 12
const pageSize = 50

interface MessageRow {
  conversation_id: string
}

const kinds = {
  'two letters': /[a-z]{2}/,
  'three letters': /[a-z]{3}/,
  'two characters': /[\u4E00-\u9FFF]{2}/,
  'three characters': /[\u4E00-\u9FFF]{3}/,
}

/** The first page of a search, against the plain statements that find the same rows soonest. */
export async function measureSearch(store: Store): Promise<Ratio[]> {
  const search = new SearchRepo(store)
  const ratios: Ratio[] = []
  for (const [name, pattern] of Object.entries(kinds)) {
    const queries = queriesOf(store, pattern)
    const plain = queries.map((query) => plainSearch(store, query))
    // One sample covers all queries of the kind, up to twelve, so a single quick search doesn't
    // decide the ratio.
    const ours = () => timed(async () => queries.forEach((query) => search.query({ query })))
    const base = () => timed(async () => plain.forEach((find) => find()))
    ratios.push({ name: `Searches for ${name} / plain statements for the same rows`, ...(await sideBySide(20, ours, base)), aim: 2 })
  }
  return ratios
}

/** Paging through a search must bring each hit once. */
export function checkPages(store: Store): void {
  const search = new SearchRepo(store)
  for (const pattern of Object.values(kinds)) {
    const [query = ''] = queriesOf(store, pattern)
    const expected = store.database.get<{ count: number }>('SELECT count(*) AS count FROM messages WHERE content LIKE ?', `%${query}%`)?.count
    const found: string[] = []
    // Undefined asks for the first page and null ends the loop, which is why a missing nextCursor
    // is turned into null.
    for (let cursor: string | null | undefined; cursor !== null; ) {
      const page = search.query({ query, limit: 200, cursor })
      found.push(...page.messages.map(({ id }) => id))
      cursor = page.nextCursor ?? null
    }
    // Both counts are needed: with 5 expected, 5 found but 4 different means that one hit came
    // twice and another is missing.
    const different = new Set(found).size
    if (found.length !== expected || different !== expected) throw new Error(`Search for "${query}" found ${found.length}, ${different} different, of ${expected}`)
  }
}

/** Texts that messages begin with, as far as they are of this kind. */
function queriesOf({ database }: Store, pattern: RegExp): string[] {
  const texts = database.all<{ content: string }>('SELECT content FROM messages ORDER BY id LIMIT 50')
  // Each message gives its first match or nothing, and repeated texts are dropped before the list
  // is cut to twelve.
  return [...new Set(texts.flatMap(({ content }) => pattern.exec(content) ?? []))].slice(0, queriesOfKind)
}

/** A short text that is frequent is found soonest among the newest messages, and any other text in the index. */
function plainSearch({ database }: Store, query: string): () => void {
  // Counts code points, not UTF-16 units. Below three there is no whole trigram to match.
  const isShort = Array.from(query).length < 3
  const pattern = `%${query}%`
  const findNewest = () =>
    database.all<MessageRow>(
      `SELECT * FROM (SELECT * FROM messages ORDER BY substr(created_at, 1, 19) DESC, rowid DESC LIMIT 10000)
      WHERE content LIKE ? LIMIT ${pageSize}`,
      pattern,
    )
  // A short text is looked up as the beginning of a trigram: "th" takes in "the" and "tha", up to
  // the highest code point. DISTINCT is needed because one document can hold several of them.
  const matches = isShort
    ? 'SELECT DISTINCT doc AS id FROM chat_search_trigrams WHERE term >= ?1 AND term < ?1 || char(0x10FFFF) ORDER BY doc DESC'
    : 'SELECT rowid AS id FROM chat_search_fts WHERE chat_search_fts MATCH ?1 ORDER BY rowid DESC'
  // SQLite keeps the order of a CROSS JOIN, so the 50 hits are found first and their documents and
  // messages are then looked up by id.
  const lookUp = () =>
    database.all<MessageRow>(
      `SELECT messages.* FROM (${matches} LIMIT ${pageSize}) AS found
      CROSS JOIN chat_search_documents AS document ON document.id = found.id
      CROSS JOIN messages ON messages.id = document.message_id`,
      isShort ? query : `body:"${query}"`,
    )
  // The trial runs once, outside the timing. The newest 10,000 messages are used only if they fill
  // a page of 50; otherwise the index is asked.
  const find = isShort && findNewest().length === pageSize ? findNewest : lookUp
  return () => {
    const topics = find().map((message) => message.conversation_id)
    // The ids go in as one JSON value, so the statement stays the same for any number of topics.
    database.all('SELECT * FROM conversations WHERE id IN (SELECT value FROM json_each(?))', JSON.stringify(topics))
    database.all(
      `SELECT * FROM conversations WHERE archived_at IS NULL AND internal_task_id IS NULL AND title LIKE ?
      ORDER BY updated_at DESC, id DESC LIMIT ${pageSize}`,
      pattern,
    )
    database.all('SELECT * FROM bots WHERE name LIKE ?', pattern)
    database.all('SELECT * FROM groups WHERE name LIKE ?', pattern)
  }
}
