/*
 * Extends the group tables with counters for a cycle, a record of which run was told of a task's
 * end, folders per topic and keys for topic requests. It alters group_cycles, so the groups
 * migration has to run first.
 */
import type { Migration } from '../migration.ts'

/**
 * Existing cycles get 0 rounds and 0 handoffs, as SQLite adds a NOT NULL column only with a
 * default that isn't null. An assignment leaves group_assignments_untold as soon as told_run_id is
 * set.
 */
export const groupWork: Migration = {
  number: 105,
  name: 'group work',
  digest: '46473e93334e181a',
  sql: `
    -- What the Bots of a group did by themselves since the person last asked for something.
    ALTER TABLE group_cycles ADD COLUMN rounds INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE group_cycles ADD COLUMN handoffs INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE group_cycles ADD COLUMN round_limit_id TEXT;

    -- Tasks of which the coordinator is to hear how they ended, and the run that was told.
    CREATE TABLE group_assignments (
      task_id TEXT PRIMARY KEY REFERENCES group_tasks (id) ON DELETE CASCADE,
      told_run_id TEXT
    ) STRICT;
    CREATE INDEX group_assignments_untold ON group_assignments (task_id) WHERE told_run_id IS NULL;

    -- The folders of topics that aren't the current one of their group. Those of the current one are the group's.
    CREATE TABLE group_topic_folders (
      conversation_id TEXT PRIMARY KEY REFERENCES conversations (id) ON DELETE CASCADE,
      folders TEXT NOT NULL,
      primary_folder_id TEXT,
      revision INTEGER NOT NULL
    ) STRICT;

    -- Requests for a new topic, so that one that comes again makes no second.
    CREATE TABLE group_topic_requests (
      request_id TEXT PRIMARY KEY,
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE
    ) STRICT;
    CREATE INDEX group_topic_requests_topic ON group_topic_requests (conversation_id);
  `,
}
