/*
 * Creates the table of notices that belong to a conversation and are deleted with it.
 */
import type { Migration } from '../migration.ts'

/**
 * The id at the end of the index gives notices of equal time a fixed order.
 */
export const notices: Migration = {
  number: 1001,
  name: 'notices',
  digest: 'c1251a8bf67cc038',
  sql: `
    -- Facts about the work around a run, which a conversation shows between its messages.
    CREATE TABLE chat_notices (
      id TEXT PRIMARY KEY,
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      kind TEXT NOT NULL,
      notice TEXT NOT NULL,
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX chat_notices_topic ON chat_notices (conversation_id, created_at, id);
  `,
}
