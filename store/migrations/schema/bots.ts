/*
 * Creates the settings table and the tables around a Bot: its working folders, its current folder
 * and its automatic checks. Deleting a Bot clears these by two routes, cascading references for
 * the folders and a trigger for bot_auto_check, which has no reference. folder_checks is keyed by
 * folder and stays.
 */
import type { Migration } from '../migration.ts'

/**
 * The two settings indexes cover just the keys that begin with memory-undo and a colon: the
 * semicolon is the next character after the colon, so the range ends right behind that prefix. A
 * query has to repeat these bounds for SQLite to use them. bots_main is unique only over rows
 * where is_main is 1, which allows one main Bot at most and as many others as needed.
 * current_folder_id has no reference, so it can name a folder that is gone.
 */
export const bots: Migration = {
  number: 10,
  name: 'bots',
  digest: '5ce881dff8ea7822',
  sql: `
    -- Keys without a colon are application settings; the others are a repository's prefix, a colon and an id.
    CREATE TABLE settings (
      key TEXT PRIMARY KEY,
      value TEXT NOT NULL
    ) STRICT;
    CREATE INDEX settings_memory_undo_before ON settings (value ->> '$.before.ownerId') WHERE key >= 'memory-undo:' AND key < 'memory-undo;';
    CREATE INDEX settings_memory_undo_after ON settings (value ->> '$.after.ownerId') WHERE key >= 'memory-undo:' AND key < 'memory-undo;';

    CREATE TABLE bots (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      is_main INTEGER NOT NULL DEFAULT 0,
      avatar_shape TEXT NOT NULL,
      avatar_color TEXT NOT NULL,
      avatar_eyes TEXT NOT NULL,
      model_provider TEXT,
      model_id TEXT,
      thinking_level TEXT NOT NULL,
      thinking_preference TEXT,
      system_prompt TEXT NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      permission_overrides TEXT NOT NULL DEFAULT '{}',
      description TEXT NOT NULL DEFAULT '',
      memory_mode TEXT NOT NULL DEFAULT 'auto',
      memory_extraction INTEGER NOT NULL DEFAULT 1,
      archived_at TEXT,
      category TEXT NOT NULL DEFAULT 'chat',
      image_mode TEXT,
      role_id TEXT,
      role_version INTEGER,
      norms TEXT NOT NULL DEFAULT '',
      quick_prompts TEXT,
      google_compat_at TEXT,
      review_bot_id TEXT,
      auto_review INTEGER NOT NULL DEFAULT 0,
      kind TEXT,
      default_video_model TEXT
    ) STRICT;
    CREATE INDEX bots_created ON bots (created_at, id);
    CREATE UNIQUE INDEX bots_main ON bots (is_main) WHERE is_main = 1;

    CREATE TABLE working_folders (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
      path TEXT NOT NULL,
      display_path TEXT,
      location TEXT NOT NULL DEFAULT 'local',
      identity_json TEXT,
      association TEXT NOT NULL DEFAULT 'user',
      command_read_blocked INTEGER NOT NULL DEFAULT 0,
      last_used_at TEXT,
      -- Hidden from the person's list; topics and routines that use the folder go on with it.
      forgotten_at TEXT,
      created_at TEXT
    ) STRICT;
    CREATE INDEX working_folders_bot ON working_folders (bot_id, last_used_at);

    CREATE TABLE bot_workplace (
      bot_id TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
      current_folder_id TEXT
    ) STRICT;

    CREATE TABLE bot_auto_check (
      bot_id TEXT PRIMARY KEY,
      enabled INTEGER,
      rounds INTEGER,
      updated_at TEXT NOT NULL
    ) STRICT;

    CREATE TABLE folder_checks (
      folder_key TEXT PRIMARY KEY,
      path TEXT NOT NULL,
      commands TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;

    CREATE TRIGGER bots_removed AFTER DELETE ON bots BEGIN
      DELETE FROM bot_auto_check WHERE bot_id = OLD.id;
    END;
  `,
}
