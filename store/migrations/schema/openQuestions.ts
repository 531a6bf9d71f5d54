/*
 * Indexes messages by time whose execution pause has no answer yet; storing one takes the message
 * out.
 */
import type { Migration } from '../migration.ts'

export const openQuestions: Migration = {
  number: 1002,
  name: 'questions to the person',
  digest: 'f2192f7b11d1a106',
  sql: `
    CREATE INDEX messages_open_questions ON messages (created_at, id)
      WHERE json_extract(usage, '$.executionPause') IS NOT NULL AND json_extract(usage, '$.executionPause.answer') IS NULL;
  `,
}
