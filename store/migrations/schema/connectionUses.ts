/*
 * Adds indexes that find a connector's calls and drafts.
 */
import type { Migration } from '../migration.ts'

/**
 * Queries must write the json_extract expression the same way to use the first index.
 */
export const connectionUses: Migration = {
  number: 1204,
  name: 'connection uses',
  digest: '84be64aaa4ba3108',
  sql: `
    CREATE INDEX audit_log_connector ON audit_log (json_extract(detail, '$.connectorId'), at, id) WHERE kind = 'connector.called';
    CREATE INDEX send_drafts_connector ON send_drafts (connector_id);
  `,
}
