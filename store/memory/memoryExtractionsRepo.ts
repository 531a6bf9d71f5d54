import { randomUUID } from 'node:crypto'

import { insertRow, now, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

export interface MemoryExtraction {
  id: string
  botId: string
  conversationId: string
}

export interface ExtractionEnd {
  status: 'done' | 'failed'
  /** Up to where the topic was read. */
  coverageMessageId?: string | undefined
  tokens: number
  costUsd: number | null
}

/** When topics were looked through for what is worth remembering, and which ones wait for that. */
export class MemoryExtractionsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** The topic has gone on, so it is looked through later. */
  wait(botId: string, conversationId: string): void {
    const at = now()
    this.#database.transaction(() => {
      const moved = this.#database.run("UPDATE memory_extractions SET created_at = ? WHERE conversation_id = ? AND bot_id = ? AND status = 'waiting'", at, conversationId, botId)
      if (moved === 0) insertRow(this.#database, 'memory_extractions', { id: randomUUID(), botId, conversationId, status: 'waiting', createdAt: at })
    })
  }

  /** The topic that has rested longest, if it has since this time. */
  next(restingSince: string): MemoryExtraction | undefined {
    return this.#database.get(
      `SELECT id, bot_id AS botId, conversation_id AS conversationId FROM memory_extractions
      WHERE status = 'waiting' AND created_at <= ? ORDER BY created_at LIMIT 1`,
      restingSince,
    )
  }

  /** Since when the topic rests that waits longest. */
  waitingSince(): string | undefined {
    return this.#database.get<{ at: string | null }>("SELECT min(created_at) AS at FROM memory_extractions WHERE status = 'waiting'")?.at ?? undefined
  }

  start(id: string): void {
    updateRow(this.#database, 'memory_extractions', id, { status: 'running', startedAt: now() })
  }

  finish(id: string, { status, coverageMessageId, tokens, costUsd }: ExtractionEnd): void {
    updateRow(this.#database, 'memory_extractions', id, { status, coverageMessageId, tokens, costUsd, finishedAt: now() })
  }

  remove(id: string): void {
    this.#database.run('DELETE FROM memory_extractions WHERE id = ?', id)
  }

  /** The last message that was read of a topic. */
  coverage(botId: string, conversationId: string): string | undefined {
    return this.#database.get<{ id: string }>(
      `SELECT coverage_message_id AS id FROM memory_extractions
      WHERE conversation_id = ? AND bot_id = ? AND status = 'done' AND coverage_message_id IS NOT NULL ORDER BY created_at DESC LIMIT 1`,
      conversationId,
      botId,
    )?.id
  }

  /** When the Bot's topics, or all, were last looked through, and when something was last remembered. */
  latest(botId: string | undefined): { lastExtractionAt: string | null; lastSavedAt: string | null } {
    return this.#database.get<{ lastExtractionAt: string | null; lastSavedAt: string | null }>(
      `SELECT (SELECT max(finished_at) FROM memory_extractions WHERE status = 'done' AND (?1 IS NULL OR bot_id = ?1)) AS lastExtractionAt,
        (SELECT max(created_at) FROM scoped_memories WHERE scope = iif(?1 IS NULL, 'user', 'bot') AND owner_id = coalesce(?1, 'user')) AS lastSavedAt`,
      botId ?? null,
    ) ?? { lastExtractionAt: null, lastSavedAt: null }
  }

  /** At start-up: what was cut off is done again. */
  recover(): void {
    this.#database.run("UPDATE memory_extractions SET status = 'waiting' WHERE status = 'running'")
  }

  /** What was spent is only asked for the present day. */
  prune(before: string): void {
    this.#database.run(
      `DELETE FROM memory_extractions WHERE status IN ('done', 'failed') AND created_at < ?1 AND EXISTS (
        SELECT 1 FROM memory_extractions AS newer WHERE newer.conversation_id = memory_extractions.conversation_id
          AND newer.bot_id = memory_extractions.bot_id AND newer.status = 'done' AND newer.created_at > memory_extractions.created_at)`,
      before,
    )
  }

  get #database() {
    return this.#store.database
  }
}
