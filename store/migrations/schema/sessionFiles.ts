/*
 * Adds a trigger that notes a session's files for removal once no run refers to them any more.
 */
import type { Migration } from '../migration.ts'

/**
 * The trigger looks after the row is gone, so the deleted run doesn't count itself. If two runs
 * share 's', deleting the first notes nothing, and deleting the second notes 's' and 's.pictures'.
 * Runs deleted by a cascade fire it too.
 */
export const sessionFiles: Migration = {
  number: 102,
  name: 'session files',
  digest: '36c79689d5f7acff',
  sql: `
    -- What a Bot remembers of a topic goes with the last run that wrote it, whether the topic, the Bot or old runs are deleted.
    CREATE TRIGGER runs_session_removed AFTER DELETE ON runs
    WHEN OLD.session_file IS NOT NULL AND NOT EXISTS (SELECT 1 FROM runs WHERE session_file = OLD.session_file) BEGIN
      INSERT INTO removed_files (path) VALUES (OLD.session_file), (OLD.session_file || '.pictures');
    END;
  `,
}
