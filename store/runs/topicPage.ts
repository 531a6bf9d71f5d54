import type { Page } from '#contract/common/page.ts'

import type { Filter, PageQuery } from '../base/page.ts'

/** What a Bot did in one topic. */
export interface TopicScope {
  botId: string
  conversationId: string
}

const defaultLimit = 20
const maxLimit = 50

/** A page of a topic's reviews or evidence; it ends at a cursor from elsewhere. */
export function topicPage(
  table: string,
  columns: string,
  { botId, conversationId }: TopicScope,
  { before, limit = defaultLimit }: Page,
  filters: readonly Filter[] = [],
): PageQuery {
  return {
    table,
    columns,
    timeColumn: 'created_at',
    page: { before, limit: Math.min(limit, maxLimit) },
    filters: [['conversation_id', conversationId], ['bot_id', botId], ...filters],
  }
}
