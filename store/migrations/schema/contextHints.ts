/*
 * Adds a nullable column to conversations, so existing topics start with no hint read.
 */
import type { Migration } from '../migration.ts'

export const contextHints: Migration = {
  number: 104,
  name: 'context hints',
  digest: '477398e4163a37f5',
  sql: `
    -- The model for which the person has read that the topic has become long.
    ALTER TABLE conversations ADD COLUMN context_hint_read TEXT;
  `,
}
