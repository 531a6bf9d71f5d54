import type * as z from 'zod'

import { SearchMethods, type SearchConversation, type SearchMessage } from '#contract/search/methods.ts'
import type { Conversation } from '#contract/topics/conversation.ts'

import { visibleImportedRows } from '../base/importVisibility.ts'
import type { Store } from '../store.ts'
import { decodeCursor, encodeCursor, type Cursor } from './cursor.ts'
import { buildSnippet } from './snippet.ts'

const DEFAULT_LIMIT = 50
/** More matches than these are not sorted but looked for from the newest message backwards. */
const FTS_DIRECT_LIMIT = 400
const SCAN_CHUNK = 400
const PAGE_BUDGET_MS = 120

const { params: paramsSchema } = SearchMethods['search.query']
export type SearchQuery = z.input<typeof paramsSchema>
export type SearchResult = z.input<(typeof SearchMethods)['search.query']['result']>

/** The topics whose content may be shown. */
const visibleTopic = `topic.archived_at IS NULL AND topic.internal_task_id IS NULL AND ${visibleImportedRows('topic.import_id')}
  AND (topic.bot_id IS NULL OR EXISTS (SELECT 1 FROM bots WHERE bots.id = topic.bot_id AND bots.archived_at IS NULL))`

interface Page {
  ids: string[]
  next?: Cursor | undefined
}

interface Position {
  id: string
  at: string
  row: number
}

/** Finds Bots and topics by name and messages by content, the newest first. */
export class SearchRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  query(params: SearchQuery): SearchResult {
    const { query, limit = DEFAULT_LIMIT, cursor } = paramsSchema.parse(params)
    const pattern = `%${query.replaceAll(/[\\%_]/g, String.raw`\$&`)}%`
    const after = cursor === undefined ? undefined : decodeCursor(cursor)
    const page = this.#database.readTransaction(() => this.#indexed(query, limit, after) ?? this.#scanned(pattern, limit, after))
    const messages = this.#messages(page.ids, query)
    const owners = [...new Set(messages.map(({ conversationId }) => conversationId))]
    return {
      ...(after ? { topics: [], bots: [], groups: [] } : this.#named(pattern, limit)),
      conversations: this.#conversations(owners),
      messages,
      nextCursor: page.next ? encodeCursor(page.next) : null,
    }
  }

  get #database() {
    return this.#store.database
  }

  #named(pattern: string, limit: number): Pick<SearchResult, 'topics' | 'bots' | 'groups'> {
    const ids = (sql: string): string[] =>
      this.#database
        .all<{ id: string }>(String.raw`${sql} LIKE ? ESCAPE '\' ORDER BY updated_at DESC, id DESC LIMIT ?`, pattern, limit)
        .map(({ id }) => id)
    return {
      topics: this.#conversations(ids(`SELECT id FROM conversations AS topic WHERE ${visibleTopic} AND kind IN ('dm', 'group') AND title`)),
      bots: ids('SELECT id FROM bots WHERE archived_at IS NULL AND name').flatMap((id) => this.#store.bots.get(id) ?? []),
      groups: ids('SELECT id FROM groups WHERE name').flatMap((id) => this.#store.groups.get(id) ?? []),
    }
  }

  /** Nothing when the index cannot answer: the query is too short or too common, or not every text is in it yet. */
  #indexed(query: string, limit: number, after: Cursor | undefined): Page | undefined {
    if (!/^.{3}/su.test(query) || this.#isIndexPending()) return undefined
    const cap = Math.max(FTS_DIRECT_LIMIT, limit + 1)
    const phrase = `body:"${query.replaceAll('"', '""')}"`
    const matches = this.#database.all<{ row: number }>('SELECT rowid AS row FROM chat_search_fts WHERE chat_search_fts MATCH ? LIMIT ?', phrase, cap + 1)
    if (matches.length > cap) return undefined
    const found = this.#database.all<Position>(
      `SELECT messages.id, messages.created_at AS at, messages.rowid AS row
      FROM chat_search_documents AS document
      JOIN messages ON messages.id = document.message_id
      JOIN conversations AS topic ON topic.id = messages.conversation_id
      WHERE document.id IN (SELECT value FROM json_each(?1)) AND ${visibleTopic} AND (?2 IS NULL OR (messages.created_at, messages.rowid) < (?2, ?3))
      ORDER BY messages.created_at DESC, messages.rowid DESC LIMIT ?4`,
      JSON.stringify(matches.map(({ row }) => row)),
      after?.at ?? null,
      after?.row ?? null,
      limit + 1,
    )
    const page = found.slice(0, limit)
    return { ids: page.map(({ id }) => id), next: found.length > limit ? page.at(-1) : undefined }
  }

  #isIndexPending(): boolean {
    const row = this.#database.get(
      `SELECT 1 WHERE EXISTS (SELECT 1 FROM chat_search_documents WHERE body IS NULL)
        OR EXISTS (SELECT 1 FROM chat_search_backfill) OR EXISTS (SELECT 1 FROM chat_search_rebuild)`,
    )
    return row !== undefined
  }

  /** Walks back through the messages for a limited time; the cursor goes on where it stopped, found or not. */
  #scanned(pattern: string, limit: number, after: Cursor | undefined): Page {
    const start = performance.now()
    const ids: string[] = []
    let position = after
    for (;;) {
      const rows = this.#scanStep(pattern, position)
      for (const { id, at, row, matches } of rows) {
        if (ids.length < limit) {
          position = { at, row }
          if (matches) ids.push(id)
        } else if (matches) return { ids, next: position }
      }
      if (rows.length < SCAN_CHUNK) return { ids }
      if (ids.length >= limit || performance.now() - start >= PAGE_BUDGET_MS) return { ids, next: position }
    }
  }

  #scanStep(pattern: string, position: Cursor | undefined): (Position & { matches: number })[] {
    return this.#database.all(
      String.raw`SELECT messages.id, messages.created_at AS at, messages.rowid AS row, content LIKE ?1 ESCAPE '\' AS matches
      FROM messages JOIN conversations AS topic ON topic.id = messages.conversation_id
      WHERE ${visibleTopic} ${position ? 'AND (messages.created_at, messages.rowid) < (?3, ?4)' : ''}
      ORDER BY messages.created_at DESC, messages.rowid DESC LIMIT ?2`,
      pattern,
      SCAN_CHUNK,
      ...(position ? [position.at, position.row] : []),
    )
  }

  #messages(ids: readonly string[], query: string): SearchMessage[] {
    return ids.flatMap((id) => {
      const message = this.#store.messages.get(id)
      if (!message) return []
      const { conversationId, role, status, runId, errorCode, botId, createdAt, updatedAt, imported } = message
      const snippet = buildSnippet(message.content, query)
      return [{
        id, conversationId, role, content: snippet, snippet, status, runId, errorCode, botId, createdAt, updatedAt,
        usage: null, ...(imported && { imported }),
      }]
    })
  }

  #conversations(ids: readonly string[]): SearchConversation[] {
    return ids.flatMap((id) => {
      const topic = this.#store.topics.get(id)
      return topic ? [reduce(topic)] : []
    })
  }
}

const reduce = ({ id, kind, botId, groupId, title, importSource }: Conversation): SearchConversation =>
  ({ id, kind, botId, groupId, title, ...(importSource && { importSource }) })
