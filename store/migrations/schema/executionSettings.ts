/*
 * Keeps one row of execution mode and limits for a bot in a conversation, the pair being the key.
 */
import type { Migration } from '../migration.ts'

/**
 * With foreign keys enforced, deleting the conversation removes these rows.
 */
export const executionSettings: Migration = {
  number: 1000,
  name: 'execution settings',
  digest: 'f016d217140a80ba',
  sql: `
    CREATE TABLE execution_settings (
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      bot_id TEXT NOT NULL,
      mode TEXT NOT NULL,
      limits_json TEXT NOT NULL,
      version INTEGER NOT NULL,
      updated_at TEXT NOT NULL,
      PRIMARY KEY (conversation_id, bot_id)
    ) STRICT, WITHOUT ROWID;
  `,
}
