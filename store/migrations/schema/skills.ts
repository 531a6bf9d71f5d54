/*
 * Creates the table of skills, each owned by a Bot and possibly kept by a group, and the table of
 * requests already carried out on them. Deleting a Bot or a group removes its skills by cascade,
 * and their requests follow.
 */
import type { Migration } from '../migration.ts'

/**
 * Deleting a group takes only the skills that carry its group_id; the Bot's own have NULL there
 * and stay. A request id can be stored once, and it is forgotten with its skill. The name isn't
 * unique, so a skill has to be identified by its id or its package.
 */
export const skills: Migration = {
  number: 1205,
  name: 'skills',
  digest: 'c4d940ad127a8fa5',
  sql: `
    -- What Bots have learned. The instructions and all files lie in a folder of the Bot's.
    CREATE TABLE skills (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
      -- The group that keeps it for the Bot; without one it is the Bot's own.
      group_id TEXT REFERENCES groups (id) ON DELETE CASCADE,
      name TEXT NOT NULL,
      description TEXT NOT NULL,
      source TEXT NOT NULL,
      enabled INTEGER NOT NULL,
      -- The folder's name. Every change makes a new one, so that nobody reads half of it.
      package TEXT NOT NULL UNIQUE,
      last_used_at TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX skills_owner ON skills (bot_id, group_id);
    CREATE INDEX skills_group ON skills (group_id) WHERE group_id IS NOT NULL;

    -- Changes that were made, so that one that is asked for again isn't made twice.
    CREATE TABLE skill_requests (
      request_id TEXT PRIMARY KEY,
      skill_id TEXT NOT NULL REFERENCES skills (id) ON DELETE CASCADE
    ) STRICT, WITHOUT ROWID;
    CREATE INDEX skill_requests_skill ON skill_requests (skill_id);
  `,
}
