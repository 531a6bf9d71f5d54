/*
 * Creates the table of model providers, with a JSON-free key column and headers kept as bytes.
 */
import type { Migration } from '../migration.ts'

/**
 * STRICT refuses text in the BLOB columns, so writers must pass bytes or null.
 */
export const modelProviders: Migration = {
  number: 1200,
  name: 'model providers',
  digest: '68730acf86f8b597',
  sql: `
    CREATE TABLE model_providers (
      id TEXT PRIMARY KEY,
      kind TEXT NOT NULL CHECK (kind IN ('builtin', 'custom')),
      config TEXT NOT NULL,
      -- Encrypted by the secret store.
      api_key BLOB,
      headers BLOB,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
  `,
}
