import type { Migration } from '../migration.ts'

/**
 * Undated entries sort last in personal_todos_open, because '~' comes after the digits that a date
 * starts with; a query must repeat that coalesce to use it. Many rows may lack a request_id or
 * source_key, but a given value occurs once.
 */
export const personalTodos: Migration = {
  number: 1004,
  name: 'personal todos',
  digest: '7cda2c07bce5a3bf',
  sql: `
    -- A deleted one keeps its place in the list and its keys, and nothing that it said: a page may go on from it, and no Bot
    -- notes again what the person has thrown away.
    CREATE TABLE personal_todos (
      id TEXT PRIMARY KEY,
      request_id TEXT UNIQUE,
      source_key TEXT UNIQUE,
      title TEXT NOT NULL,
      due_at TEXT,
      end_at TEXT,
      status TEXT NOT NULL,
      color TEXT,
      sticker TEXT,
      source_bot_id TEXT,
      source_conversation_id TEXT,
      source_message_id TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX personal_todos_waiting ON personal_todos (created_at, id) WHERE status = 'open';
    CREATE INDEX personal_todos_open ON personal_todos (coalesce(due_at, '~'), created_at, id) WHERE status = 'open';
    CREATE INDEX personal_todos_done ON personal_todos (updated_at, id) WHERE status = 'done';
  `,
}
