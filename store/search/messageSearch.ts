import type { Database, SqlValue } from '../base/database.ts'
import { visibleImportedRows } from '../base/importVisibility.ts'
import { likePattern } from '../base/likePattern.ts'
import { ChatSearchIndex } from './chatSearchIndex.ts'
import type { Cursor } from './cursor.ts'
import { visibleTopic } from './visibleTopic.ts'

/** What the index finds for a short query up to this number is sorted; more is found sooner among the newest messages. */
const maxShortMatches = 10_000
const SCAN_CHUNK = 400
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
    const indexed = new ChatSearchIndex(database).pending() ? undefined : indexedMessages(database, query, limit + 1, after)
    return takePage(indexed ?? walkedMessages(database, query, after), limit, after)
  })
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

function* walkedMessages(database: Database, query: string, after: Cursor | undefined): Generator<Chunk> {
  for (let position = after, isLast = false; !isLast; ) {
    const candidates = database.all<Candidate>(
      String.raw`SELECT ${candidateColumns}, content LIKE ?1 ESCAPE '\' AS matches
      FROM messages JOIN conversations AS topic ON topic.id = messages.conversation_id
      WHERE ${visibleMessage} ${position ? 'AND (messages.created_at, messages.rowid) < (?3, ?4)' : ''}
      ORDER BY messages.created_at DESC, messages.rowid DESC LIMIT ?2`,
      likePattern(query),
      SCAN_CHUNK,
      ...(position ? [position.at, position.row] : []),
    )
    position = candidates.at(-1)
    isLast = candidates.length < SCAN_CHUNK
    yield { candidates, isLast }
  }
}

/** Nothing when the query is one that the index can't answer well. */
function indexedMessages(database: Database, query: string, size: number, after: Cursor | undefined): Iterable<Chunk> | undefined {
  const before = after ? documentId(after) : Number.MAX_SAFE_INTEGER
  if (/^.{3}/su.test(query)) {
    const phrase = `body:"${query.replaceAll('"', '""')}"`
    const matches = 'SELECT rowid AS id FROM chat_search_fts WHERE chat_search_fts MATCH ? AND rowid < ? ORDER BY rowid DESC LIMIT ?'
    return documentChunks(database, before, (last) => ids(database, matches, phrase, last, size), size)
  }
  const matches = shortMatches(database, query)
  if (!matches) return undefined
  const sorted = [...new Set(matches)].filter((id) => id < before).sort((a, b) => b - a)
  return documentChunks(database, before, () => sorted.splice(0, size), size)
}

function* documentChunks(database: Database, before: number, next: (before: number) => number[], size: number): Generator<Chunk> {
  for (let last = before, isLast = false; !isLast; ) {
    const documents = next(last)
    const candidates = database.all<Candidate>(
      `SELECT ${candidateColumns}, ${visibleMessage} AS matches
      FROM chat_search_documents AS document
      JOIN messages ON messages.id = document.message_id
      JOIN conversations AS topic ON topic.id = messages.conversation_id
      WHERE document.id IN (SELECT value FROM json_each(?)) ORDER BY document.id DESC`,
      JSON.stringify(documents),
    )
    last = documents.at(-1) ?? last
    isLast = documents.length < size
    yield { candidates, isLast }
  }
}

/** A text of one or two characters is the beginning of trigrams. Nothing when there are too many, or other cases to match. */
function shortMatches(database: Database, query: string): number[] | undefined {
  const unusual = query.replaceAll(/[a-z]/gi, '')
  if (unusual.toLowerCase() !== unusual.toUpperCase()) return undefined
  const start = query.toLowerCase()
  const sql = 'SELECT doc AS id FROM chat_search_trigrams WHERE term >= ? AND term < ? LIMIT ?'
  const matches = ids(database, sql, start, `${start}\u{10FFFF}`, maxShortMatches + 1)
  return matches.length > maxShortMatches ? undefined : matches
}

const ids = (database: Database, sql: string, ...values: SqlValue[]): number[] =>
  database.all<{ id: number }>(sql, ...values).map(({ id }) => id)

/** The number that the view "chat_search_source" gives to the document of this message. */
function documentId({ at, row }: Cursor): number {
  const second = Math.min(Math.max(Math.floor(Date.parse(at) / 1_000), 0), 2 ** 32 - 1)
  return second * 2 ** 21 + (row % 2 ** 21)
}
