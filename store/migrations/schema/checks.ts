/*
 * Adds one hook configuration for each Bot and an index for finding unfinished automatic checks.
 */
import type { Migration } from '../migration.ts'

/**
 * chat_notices must exist already. The index holds running checks only, so finished ones add
 * nothing to it.
 */
export const checks: Migration = {
  number: 1003,
  name: 'checks and hooks',
  digest: '1d4fd416860adff0',
  sql: `
    CREATE TABLE bot_hooks (
      bot_id TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
      config TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;

    -- A crash leaves these behind, and the next start ends them.
    CREATE INDEX chat_notices_running ON chat_notices (id) WHERE kind = 'auto_check' AND notice ->> '$.status' = 'running';
  `,
}
