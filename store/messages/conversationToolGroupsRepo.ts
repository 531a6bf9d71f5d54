import * as z from 'zod'

import { maxLength } from '#contract/common/maxLength.ts'

import { readJson } from '../base/rows.ts'
import type { Store } from '../store.ts'

const maxGroups = 3
const maxReplies = 32
const toolGroupsSchema = z.array(z.string().min(1).check(maxLength(100))).max(maxGroups)

/** Which groups of tools a Bot's latest replies in a topic used, so that its next run starts with them. */
export class ConversationToolGroupsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** The latest groups first. */
  recent(botId: string, topicId: string): string[] {
    const replies = this.#store.database.all<{ groups: string | null }>(
      `SELECT usage -> '$.toolGroups' AS groups FROM messages
      WHERE conversation_id = ? AND bot_id = ? AND role = 'assistant' AND run_id IS NOT NULL
      ORDER BY rowid DESC LIMIT ${maxReplies}`,
      topicId,
      botId,
    )
    const names = replies.flatMap(({ groups }) => readJson(toolGroupsSchema, groups) ?? [])
    return [...new Set(names)].slice(0, maxGroups)
  }

  /** Keeps a run's groups with its reply. */
  remember(messageId: string, botId: string, topicId: string, groups: string[]): void {
    const toolGroups = toolGroupsSchema.parse(groups)
    const message = this.#store.messages.get(messageId)
    if (!message?.runId || message.role !== 'assistant' || message.botId !== botId || message.conversationId !== topicId) {
      throw new Error('tool_groups_scope_changed')
    }
    this.#store.messages.record(messageId, { toolGroups })
  }
}
