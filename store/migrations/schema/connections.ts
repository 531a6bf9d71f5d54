/*
 * Extends connectors with their installation and settings, and adds the tables for installations
 * and for the tools a server offers. It builds on the connectors table of the execution step.
 */
import type { Migration } from '../migration.ts'

/**
 * SQLite demands a default for a NOT NULL column added to a table with rows, so existing
 * connectors start at revision 1 and catalog_version 0; their other new columns are null. Deleting
 * an installation leaves its connectors with a null installation_id, while deleting a connector
 * removes its tools. A tool name can occur once per connector.
 */
export const connections: Migration = {
  number: 1203,
  name: 'connections',
  digest: '934af71e5458741a',
  sql: `
    CREATE TABLE plugin_installations (
      id TEXT PRIMARY KEY,
      revision INTEGER NOT NULL,
      status TEXT NOT NULL,
      source_kind TEXT NOT NULL,
      -- What was imported: the servers without any secret, the package's settings and where it came from.
      package TEXT NOT NULL,
      access TEXT NOT NULL,
      created_at TEXT NOT NULL
    ) STRICT;

    -- The name outlives the connection, since records of what Bots did still tell it.
    ALTER TABLE connectors ADD COLUMN installation_id TEXT REFERENCES plugin_installations (id) ON DELETE SET NULL;
    ALTER TABLE connectors ADD COLUMN server_id TEXT;
    ALTER TABLE connectors ADD COLUMN kind TEXT;
    ALTER TABLE connectors ADD COLUMN app_id TEXT;
    ALTER TABLE connectors ADD COLUMN revision INTEGER NOT NULL DEFAULT 1;
    ALTER TABLE connectors ADD COLUMN catalog_version INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE connectors ADD COLUMN settings TEXT;
    CREATE INDEX connectors_installation ON connectors (installation_id, name, id) WHERE installation_id IS NOT NULL;

    -- What a server said of its tools when it was last asked, and what the person decided about them.
    CREATE TABLE connector_tools (
      connector_id TEXT NOT NULL REFERENCES connectors (id) ON DELETE CASCADE,
      position INTEGER NOT NULL,
      name TEXT NOT NULL,
      definition TEXT NOT NULL,
      definition_digest TEXT NOT NULL,
      enabled INTEGER NOT NULL,
      read_only INTEGER NOT NULL,
      PRIMARY KEY (connector_id, name)
    ) STRICT, WITHOUT ROWID;
  `,
}
