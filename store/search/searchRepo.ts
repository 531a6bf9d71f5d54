/*
 * Answers one search over names and message contents. query checks the parameters, lets
 * findMessages choose the ids of a page, and then loads those rows and the conversations they
 * belong to. Names are looked up for the first page only. All rows of messages and conversations
 * come through #inOrder, which keeps the order of the ids it is given and leaves out imports that
 * aren't visible.
 */
import type * as z from 'zod'

import {
  type SearchConversation,
  SearchConversationSchema,
  type SearchMessage,
  SearchMessageSchema,
  SearchMethods,
} from '#contract/search/methods.ts'

import { visibleImport } from '../base/importVisibility.ts'
import { likePattern } from '../base/likePattern.ts'
import { columnsOf, defined, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { decodeCursor, encodeCursor } from './cursor.ts'
import { findMessages } from './messageSearch.ts'
import { buildSnippet } from './snippet.ts'
import { visibleTopic } from './visibleTopic.ts'

const DEFAULT_LIMIT = 50

const { params: paramsSchema } = SearchMethods['search.query']
export type SearchQuery = z.input<typeof paramsSchema>
export type SearchResult = z.input<(typeof SearchMethods)['search.query']['result']>

/**
 * SQLite has no booleans: `imported` arrives as 1 or 0.
 */
const hitColumns = `${columnsOf(
  'messages',
  'id',
  'conversationId',
  'role',
  'content',
  'status',
  'runId',
  'errorCode',
  'botId',
  'createdAt',
  'updatedAt',
)}, import_id IS NOT NULL AS imported`
const topicColumns = columnsOf('conversations', 'id', 'kind', 'botId', 'groupId', 'title', 'importSource')

/** Finds Bots, groups and topics by name and messages by content, the newest first. */
export class SearchRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  query(params: SearchQuery): SearchResult {
    const { query: text, limit = DEFAULT_LIMIT, cursor } = paramsSchema.parse(params)
    // Where a text holds a NUL, the index holds a blank, and SQLite would take it for the end of the query.
    const query = text.replaceAll('\0', ' ')
    const after = cursor === undefined ? undefined : decodeCursor(cursor)
    // `next` comes from the search itself and not from the rows loaded below, so a row that
    // #inOrder leaves out doesn't disturb the paging.
    const { ids, next } = findMessages(this.#database, query, limit, after)
    const messages = this.#messages(ids, query)
    // A Set keeps the order of insertion, so conversations stand in the order of their newest hit
    // on this page.
    const owners = [...new Set(messages.map(({ conversationId }) => conversationId))]
    return {
      ...(after ? { topics: [], bots: [], groups: [] } : this.#named(likePattern(query), limit)),
      conversations: this.#conversations(owners),
      messages,
      nextCursor: next ? encodeCursor(next) : null,
    }
  }

  get #database() {
    return this.#store.database
  }

  #named(pattern: string, limit: number): Pick<SearchResult, 'topics' | 'bots' | 'groups'> {
    // The condition has to end with the column to compare, as LIKE is put right after it.
    // String.raw keeps the backslash, which an ordinary template would swallow before the quote.
    // The limit holds for each kind by itself.
    const ids = (sql: string): string[] =>
      this.#database
        .all<{ id: string }>(String.raw`${sql} LIKE ? ESCAPE '\' ORDER BY updated_at DESC, id DESC LIMIT ?`, pattern, limit)
        .map(({ id }) => id)
    // visibleTopic speaks of `topic`, so the table needs that alias.
    return {
      topics: this.#conversations(ids(`SELECT id FROM conversations AS topic WHERE ${visibleTopic} AND kind IN ('dm', 'group') AND title`)),
      bots: ids('SELECT id FROM bots WHERE archived_at IS NULL AND name').flatMap((id) => this.#store.bots.get(id) ?? []),
      groups: ids('SELECT id FROM groups WHERE name').flatMap((id) => this.#store.groups.get(id) ?? []),
    }
  }

  #messages(ids: readonly string[], query: string): SearchMessage[] {
    // The full content stops here: both `content` and `snippet` carry the excerpt. The key
    // `imported` is there only when it is true.
    return this.#inOrder('messages', hitColumns, ids).map(({ imported, content, ...row }) => {
      const snippet = buildSnippet(String(content), query)
      return SearchMessageSchema.parse({ ...row, content: snippet, snippet, usage: null, ...(imported === 1 && { imported: true }) })
    })
  }

  #conversations(ids: readonly string[]): SearchConversation[] {
    return this.#inOrder('conversations', topicColumns, ids).map(({ importSource, ...row }) =>
      SearchConversationSchema.parse(defined({ ...row, importSource: importSource ?? undefined })),
    )
  }

  /**
   * The key of json_each is the place in the array, so ids [b, a] give the rows b, a. CROSS JOIN
   * keeps SQLite from turning the join round, and one parameter serves for any number of ids.
   * json_each has an `id` column too, so `columns` must say which table is meant.
   */
  #inOrder(table: 'messages' | 'conversations', columns: string, ids: readonly string[]): Row[] {
    return this.#database.all<Row>(
      `SELECT ${columns} FROM json_each(?) AS wanted CROSS JOIN ${table} ON ${table}.id = wanted.value
      WHERE ${visibleImport} ORDER BY wanted.key`,
      JSON.stringify(ids),
    )
  }
}
