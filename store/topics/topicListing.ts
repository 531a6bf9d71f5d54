/*
 * Builds one SELECT over a Bot's direct topics from the filters given and returns a page of parsed
 * conversations. Placeholders are matched by position, so a condition with a `?` must push its
 * value in the same step, and the limit comes last.
 */
import type { Conversation } from '#contract/topics/conversation.ts'

import type { SqlValue } from '../base/database.ts'
import { visibleImport } from '../base/importVisibility.ts'
import { likePattern } from '../base/likePattern.ts'
import { defaultPageLimit } from '../base/page.ts'
import type { Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { parseConversation, topicColumns } from './topicRow.ts'

export interface TopicQuery {
  botId: string
  /** The last topic of the previous page. */
  before?: string | undefined
  limit?: number | undefined
  /** What the title must hold. */
  query?: string | undefined
  archived?: boolean | undefined
  importId?: string | undefined
  withMessages?: boolean | undefined
}

/** A Bot's topics as a person looks through them, the latest first. */
export function listTopics({ database }: Store, query: TopicQuery): Conversation[] {
  const { botId, before, limit = defaultPageLimit, archived = false, importId, withMessages } = query
  const conditions = ['bot_id = ?', "kind = 'dm'", 'internal_task_id IS NULL', `archived_at IS ${archived ? 'NOT ' : ''}NULL`]
  const values: SqlValue[] = [botId]
  if (importId === undefined) conditions.push('import_id IS NULL')
  else {
    conditions.push('import_id = ?', visibleImport)
    values.push(importId)
  }
  if (withMessages) conditions.push('last_message_at IS NOT NULL')
  // An empty search text counts as no filter.
  if (query.query) {
    conditions.push(String.raw`title LIKE ? ESCAPE '\'`)
    values.push(likePattern(query.query))
  }
  if (before !== undefined) {
    // The pair is compared in the order of the sorting, so topics with the same `updated_at` are
    // told apart by id and none is skipped or repeated between pages. If `before` is not a topic
    // of this Bot, the subquery yields null and the page is empty.
    conditions.push('(updated_at, id) < (SELECT updated_at, id FROM conversations WHERE id = ? AND bot_id = ?)')
    values.push(before, botId)
  }
  const sql = `SELECT ${topicColumns} FROM conversations WHERE ${conditions.join(' AND ')} ORDER BY updated_at DESC, id DESC LIMIT ?`
  return database.all<Row>(sql, ...values, limit).map(parseConversation)
}
