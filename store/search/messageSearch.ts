import type { Database } from '../base/database.ts'
import { visibleImportedRows } from '../base/importVisibility.ts'
import { likePattern } from '../base/likePattern.ts'
import { ChatSearchIndex } from './chatSearchIndex.ts'
import type { Cursor } from './cursor.ts'
import { visibleTopic } from './visibleTopic.ts'

/** With more matches than these, a short query finds a page sooner among the newest messages than in the index. */
const maxShortMatches = 5_000
/** So many messages are looked at in one statement. */
const SCAN_CHUNK = 1_000
const PAGE_BUDGET_MS = 120

export interface MessagePage {
  /** Newest first. There can be few or none although more follow. */
  ids: string[]
  next?: Cursor | undefined
}

interface Hit extends Cursor {
  id: string
}

/** The first hits on the way to `end`. Nothing follows a chunk without an end. */
interface Chunk {
  hits: Hit[]
  end: Cursor | undefined
}

/** Before every message. */
const start: Cursor = { at: '9999-12-31T23:59:59.999Z', row: Number.MAX_SAFE_INTEGER }

/** The next messages that hold a text, from the index as far as it can answer. */
export function findMessages(database: Database, query: string, limit: number, after = start): MessagePage {
  return database.readTransaction(() => {
    const find = new ChatSearchIndex(database).pending() ? walk : search
    return takePage(find(database, query, limit + 1, after), limit)
  })
}

/** Reads on until the page is full or has taken long enough; the next one goes on from there. */
function takePage(chunks: Iterable<Chunk>, limit: number): MessagePage {
  const began = performance.now()
  const page: Hit[] = []
  const ids = (): string[] => page.slice(0, limit).map(({ id }) => id)
  for (const { hits, end } of chunks) {
    page.push(...hits)
    if (page.length > limit) return { ids: ids(), next: page[limit - 1] }
    if (end && (page.length === limit || performance.now() - began >= PAGE_BUDGET_MS)) return { ids: ids(), next: end }
  }
  return { ids: ids() }
}

function* search(database: Database, query: string, size: number, after: Cursor): Generator<Chunk> {
  if (/^.{3}/su.test(query)) {
    yield* lookUp(database, { sql: phraseSql, text: `body:"${query.replaceAll('"', '""')}"` }, size, after)
    return
  }
  // A frequent text fills a page from the newest messages sooner than the index can tell how frequent it is.
  const newest = scan(database, query, size, after)
  yield newest
  if (!newest.end) return
  const lookup = lookupOfShort(database, query)
  yield* lookup ? lookUp(database, lookup, size, newest.end) : walk(database, query, size, newest.end)
}

const hitColumns = 'messages.id, messages.created_at AS at, messages.rowid AS row'
const visibleMessage = `${visibleTopic} AND ${visibleImportedRows('messages.import_id')}`

/** Written as in the index that gives the messages in the order of their documents, so that a page goes on either way. */
const second = 'substr(messages.created_at, 1, 19)'
const isFurther = `${second} <= substr(?1, 1, 19) AND (${second}, messages.rowid) < (substr(?1, 1, 19), ?2)`
const isOnTheWay = `${isFurther} AND ${second} >= substr(?3, 1, 19) AND (${second}, messages.rowid) >= (substr(?3, 1, 19), ?4)`
const newestFirst = `ORDER BY ${second} DESC, messages.rowid DESC`

/** Looks at one message after the other. */
function* walk(database: Database, query: string, size: number, after: Cursor): Generator<Chunk> {
  for (let position: Cursor | undefined = after; position; ) {
    const chunk = scan(database, query, size, position)
    yield chunk
    position = chunk.end
  }
}

function scan(database: Database, query: string, size: number, after: Cursor): Chunk {
  const end = database.get<Cursor>(
    `SELECT created_at AS at, rowid AS row FROM messages WHERE ${isFurther} ${newestFirst} LIMIT 1 OFFSET ${SCAN_CHUNK - 1}`,
    after.at,
    after.row,
  )
  const hits = database.all<Hit>(
    String.raw`SELECT ${hitColumns} FROM messages
    WHERE ${isOnTheWay} AND content LIKE ?5 ESCAPE '\'
      AND EXISTS (SELECT 1 FROM conversations AS topic WHERE topic.id = conversation_id AND ${visibleMessage})
    ${newestFirst} LIMIT ?6`,
    after.at,
    after.row,
    end?.at ?? '',
    end?.row ?? 0,
    likePattern(query),
    size,
  )
  return { hits, end }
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

function* lookUp(database: Database, { sql, text }: Lookup, size: number, after: Cursor): Generator<Chunk> {
  for (let position: Cursor | undefined = after; position; ) {
    const found: (Hit & { isVisible: number })[] = database.all(
      `SELECT ${hitColumns}, ${visibleMessage} AS isVisible
      FROM (${sql}) AS found
      CROSS JOIN chat_search_documents AS document ON document.id = found.id
      CROSS JOIN messages ON messages.id = document.message_id
      CROSS JOIN conversations AS topic ON topic.id = messages.conversation_id
      ORDER BY found.id DESC`,
      text,
      documentId(position),
      size,
    )
    position = found.length < size ? undefined : found.at(-1)
    yield { hits: found.filter(({ isVisible }) => isVisible), end: position }
  }
}

/** The number that the view "chat_search_source" gives to the document of this message. */
function documentId({ at, row }: Cursor): number {
  const second = Math.min(Math.max(Math.floor(Date.parse(at) / 1_000), 0), 2 ** 32 - 1)
  return second * 2 ** 21 + (row % 2 ** 21)
}
