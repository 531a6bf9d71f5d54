/*
 * Adds the table that follows each retry from running to done or failed.
 */
import type { Migration } from '../migration.ts'

/**
 * Since the request's id is the primary key, the same request can't be entered twice.
 * conversation_id may be null, so a row can exist before its new topic does. Deleting either the
 * message or the new topic removes the row.
 */
export const conversationRetries: Migration = {
  number: 103,
  name: 'conversation retries',
  digest: 'd8fdddbc9804ca33',
  sql: `
    -- Topics that begin anew from a message of another one, each under the id of the request that asked for it.
    CREATE TABLE conversation_retries (
      id TEXT PRIMARY KEY,
      message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
      conversation_id TEXT REFERENCES conversations (id) ON DELETE CASCADE,
      state TEXT NOT NULL CHECK (state IN ('running', 'done', 'failed')),
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX conversation_retries_message ON conversation_retries (message_id);
    CREATE INDEX conversation_retries_topic ON conversation_retries (conversation_id);
    CREATE INDEX conversation_retries_open ON conversation_retries (created_at) WHERE state = 'running';
  `,
}
