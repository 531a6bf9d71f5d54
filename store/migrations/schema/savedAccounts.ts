/*
 * Creates the table that lists website accounts for display, with an index that reads them by site
 * and then by label.
 */
import type { Migration } from '../migration.ts'

/**
 * Only last_used_at may be NULL, so an account without a note or Bots still needs a text in those
 * columns. Site and label may repeat together; the id then settles the order.
 */
export const savedAccounts: Migration = {
  number: 1202,
  name: 'saved accounts',
  digest: 'e0fd4223ec840ae0',
  sql: `
    -- What can be shown of the person's accounts on websites. Names and passwords are in the table of secrets.
    CREATE TABLE saved_accounts (
      id TEXT PRIMARY KEY,
      site TEXT NOT NULL,
      label TEXT NOT NULL,
      note TEXT NOT NULL,
      bot_ids TEXT NOT NULL,
      has_totp INTEGER NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      last_used_at TEXT
    ) STRICT;
    CREATE INDEX saved_accounts_site ON saved_accounts (site, label, id);
  `,
}
