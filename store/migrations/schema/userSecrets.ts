/*
 * Creates the table that describes the person's secrets by name, without holding their values.
 */
import type { Migration } from '../migration.ts'

/**
 * The name is the key, so a secret can be described only once. The table is stored in the order of
 * the names and has no rowid. Only last_used_at may be NULL.
 */
export const userSecrets: Migration = {
  number: 1201,
  name: 'user secrets',
  digest: '0cf9f8ab593c9a75',
  sql: `
    -- What the person says about their secrets. The values themselves are in the table of secrets.
    CREATE TABLE user_secrets (
      name TEXT PRIMARY KEY,
      description TEXT NOT NULL,
      assignment TEXT NOT NULL,
      revision INTEGER NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      last_used_at TEXT
    ) STRICT, WITHOUT ROWID;
  `,
}
