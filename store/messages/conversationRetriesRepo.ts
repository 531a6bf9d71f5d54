import { columns, insertRow, now, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** A topic that begins anew from a message of another one. */
export interface ConversationRetry {
  readonly id: string
  readonly messageId: string
  /** The new topic, once it is there. */
  readonly conversationId: string | null
  readonly state: 'running' | 'done' | 'failed'
}

const retryColumns = columns('id', 'messageId', 'conversationId', 'state')

export class ConversationRetriesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): ConversationRetry | undefined {
    return this.#database.get<ConversationRetry>(`SELECT ${retryColumns} FROM conversation_retries WHERE id = ?`, id)
  }

  begin(id: string, messageId: string): ConversationRetry {
    insertRow(this.#database, 'conversation_retries', { id, messageId, state: 'running', createdAt: now() })
    return { id, messageId, conversationId: null, state: 'running' }
  }

  update(id: string, change: Partial<Pick<ConversationRetry, 'conversationId' | 'state'>>): void {
    updateRow(this.#database, 'conversation_retries', id, change)
  }

  /** Those that are under way, or were when a process ended. */
  unfinished(): ConversationRetry[] {
    return this.#database.all<ConversationRetry>(`SELECT ${retryColumns} FROM conversation_retries WHERE state = 'running' ORDER BY created_at`)
  }

  /** The message that a topic is to go on with, while nothing was sent there yet. */
  draftOf(conversationId: string): string | undefined {
    return this.#database.get<{ messageId: string }>(
      `SELECT message_id AS messageId FROM conversation_retries
      WHERE conversation_id = ?1 AND state = 'done' AND NOT EXISTS (SELECT 1 FROM runs WHERE conversation_id = ?1)`,
      conversationId,
    )?.messageId
  }

  get #database() {
    return this.#store.database
  }
}
