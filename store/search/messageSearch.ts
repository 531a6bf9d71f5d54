import type { Database } from '../base/database.ts'
import { visibleImportedRows } from '../base/importVisibility.ts'
import { likePattern } from '../base/likePattern.ts'
import { ChatSearchIndex } from './chatSearchIndex.ts'
import type { Cursor } from './cursor.ts'
import { visibleTopic } from './visibleTopic.ts'

/** With more matches than these, a short query finds a page sooner among the newest messages than in the index. */
const maxShortMatches = 5_000
const SCAN_CHUNK = 200
/** Among so many of the newest messages a page of a frequent text is found sooner than the index tells how frequent it is. */
const NEWEST = 1_000
const PAGE_BUDGET_MS = 120

export interface MessagePage {
  /** Newest first. There can be few or none although more follow. */
  ids: string[]
  next?: Cursor | undefined
}

interface Candidate extends Cursor {
  id: string
  /** 1 when it is a hit. */
  matches: number
}

interface Chunk {
  candidates: Candidate[]
  isLast: boolean
}

/** The next messages that hold a text, from the index as far as it can answer. */
export function findMessages(database: Database, query: string, limit: number, after: Cursor | undefined): MessagePage {
  return database.readTransaction(() => {
    const isIndexed = !new ChatSearchIndex(database).pending()
    return takePage(isIndexed ? search(database, query, limit, after) : walk(database, query, after), limit, after)
  })
}

function* search(database: Database, query: string, limit: number, after: Cursor | undefined): Generator<Chunk> {
  if (/^.{3}/su.test(query)) {
    yield* lookUp(database, { sql: phraseSql, text: `body:"${query.replaceAll('"', '""')}"` }, limit + 1, after)
    return
  }
  let position = after
  let seen = 0
  for (const chunk of walk(database, query, after)) {
    yield chunk
    if (chunk.isLast) return
    position = chunk.candidates.at(-1)
    seen += chunk.candidates.length
    if (seen >= NEWEST) break
  }
  const lookup = lookupOfShort(database, query)
  yield* lookup ? lookUp(database, lookup, limit + 1, position) : walk(database, query, position)
}

/** Reads on until the page is full or has taken long enough; the next one goes on from there. */
function takePage(chunks: Iterable<Chunk>, limit: number, after: Cursor | undefined): MessagePage {
  const start = performance.now()
  const ids: string[] = []
  let position = after
  for (const { candidates, isLast } of chunks) {
    for (const { id, at, row, matches } of candidates) {
      if (ids.length < limit) {
        position = { at, row }
        if (matches) ids.push(id)
      } else if (matches) return { ids, next: position }
    }
    if (!isLast && (ids.length >= limit || performance.now() - start >= PAGE_BUDGET_MS)) return { ids, next: position }
  }
  return { ids }
}

const candidateColumns = 'messages.id, messages.created_at AS at, messages.rowid AS row'
const visibleMessage = `${visibleTopic} AND ${visibleImportedRows('messages.import_id')}`

/** Written as in the index that gives the messages in the order of their documents, so that a page goes on either way. */
const second = 'substr(messages.created_at, 1, 19)'
const isFurther = `${second} <= substr(?3, 1, 19) AND (${second}, messages.rowid) < (substr(?3, 1, 19), ?4)`

/** Looks at one message after the other. */
function* walk(database: Database, query: string, after: Cursor | undefined): Generator<Chunk> {
  for (let position = after, isLast = false; !isLast; ) {
    const candidates = database.all<Candidate>(
      String.raw`SELECT ${candidateColumns}, content LIKE ?1 ESCAPE '\'
        AND EXISTS (SELECT 1 FROM conversations AS topic WHERE topic.id = conversation_id AND ${visibleMessage}) AS matches
      FROM messages ${position ? `WHERE ${isFurther}` : ''} ORDER BY ${second} DESC, messages.rowid DESC LIMIT ?2`,
      likePattern(query),
      SCAN_CHUNK,
      ...(position ? [position.at, position.row] : []),
    )
    position = candidates.at(-1)
    isLast = candidates.length < SCAN_CHUNK
    yield { candidates, isLast }
  }
}

/** Selects the documents that hold ?1 and lie before ?2, newest first. */
interface Lookup {
  sql: string
  text: string
}

const phraseSql = 'SELECT rowid AS id FROM chat_search_fts WHERE chat_search_fts MATCH ?1 AND rowid < ?2 ORDER BY rowid DESC LIMIT ?3'
const startsWithText = 'FROM chat_search_trigrams WHERE term >= ?1 AND term < ?1 || char(0x10FFFF)'
const startSql = `SELECT DISTINCT doc AS id ${startsWithText} AND doc < ?2 ORDER BY doc DESC LIMIT ?3`

/** A text of one or two characters is the beginning of trigrams, which have to be sorted. */
function lookupOfShort(database: Database, query: string): Lookup | undefined {
  const unusual = query.replaceAll(/[a-z]/gi, '')
  // The index ignores the case of all letters, while LIKE, which answers otherwise, does so only from A to Z.
  if (unusual.toLowerCase() !== unusual.toUpperCase()) return undefined
  const text = query.toLowerCase()
  const isFrequent = database.get(`SELECT 1 ${startsWithText} LIMIT 1 OFFSET ?2`, text, maxShortMatches)
  return isFrequent ? undefined : { sql: startSql, text }
}

function* lookUp(database: Database, { sql, text }: Lookup, size: number, after: Cursor | undefined): Generator<Chunk> {
  for (let before = after ? documentId(after) : Number.MAX_SAFE_INTEGER, isLast = false; !isLast; ) {
    const candidates = database.all<Candidate>(
      `SELECT ${candidateColumns}, ${visibleMessage} AS matches
      FROM (${sql}) AS found
      CROSS JOIN chat_search_documents AS document ON document.id = found.id
      CROSS JOIN messages ON messages.id = document.message_id
      CROSS JOIN conversations AS topic ON topic.id = messages.conversation_id
      ORDER BY found.id DESC`,
      text,
      before,
      size,
    )
    const last = candidates.at(-1)
    if (last) before = documentId(last)
    isLast = candidates.length < size
    yield { candidates, isLast }
  }
}

/** The number that the view "chat_search_source" gives to the document of this message. */
function documentId({ at, row }: Cursor): number {
  const second = Math.min(Math.max(Math.floor(Date.parse(at) / 1_000), 0), 2 ** 32 - 1)
  return second * 2 ** 21 + (row % 2 ** 21)
}
