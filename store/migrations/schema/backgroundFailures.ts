/*
 * Adds the table that counts failures of background work in a row.
 */
import type { Migration } from '../migration.ts'

/**
 * The unique key gives each task, subject and reason one row: two reasons for the same subject
 * keep separate streaks.
 */
export const backgroundFailures: Migration = {
  number: 1005,
  name: 'background failures',
  digest: '6fa3988f2adf381a',
  sql: `
    -- Work in the background that has failed since it last went well, for each reason by itself.
    CREATE TABLE background_failures (
      id TEXT PRIMARY KEY,
      task TEXT NOT NULL,
      subject TEXT NOT NULL,
      subject_name TEXT,
      reason_code TEXT NOT NULL,
      streak INTEGER NOT NULL,
      first_failed_at TEXT NOT NULL,
      last_failed_at TEXT NOT NULL,
      UNIQUE (task, subject, reason_code)
    ) STRICT;
  `,
}
