/*
 * Adds the table of archived plans, which go when their conversation is deleted.
 */
import type { Migration } from '../migration.ts'

/**
 * Each plan has its own id, so a topic and Bot can keep several, while execution_todo holds one
 * for the pair.
 */
export const archivedPlans: Migration = {
  number: 1300,
  name: 'archived plans',
  digest: '942ab107920b08f9',
  sql: `
    -- Plans that the person has put away, as they were.
    CREATE TABLE archived_plans (
      id TEXT PRIMARY KEY,
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      bot_id TEXT NOT NULL,
      goal TEXT NOT NULL,
      items_json TEXT NOT NULL,
      source_json TEXT,
      version INTEGER NOT NULL,
      updated_at TEXT,
      archived_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX archived_plans_topic ON archived_plans (conversation_id, bot_id, archived_at, id);
  `,
}
