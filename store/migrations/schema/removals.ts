/*
 * Queues the files of deleted run events and attachments in removed_files, and clears rows that a
 * deleted conversation would leave behind. Triggers write the queue inside the deleting
 * transaction, so a rollback drops the entries too. The tables for messages, runs, tasks and
 * reviews must exist first.
 */
import type { Migration } from '../migration.ts'

/**
 * The closing statements run from parent to child: send_drafts and tool_calls are checked against
 * the approvals that remain, and task_attempts against the remaining tasks, so another order would
 * miss rows. NOT IN yields null for a null conversation_id, which keeps approvals without a
 * conversation. When a conversation goes, tasks that came from it are deleted, while others that
 * only ran in it just lose the link.
 */
export const removals: Migration = {
  number: 100,
  name: 'removals',
  digest: '3e99e667d3e823e1',
  sql: `
    -- Files that nothing refers to any more. Recorded with the deletion that left them, they are gone after it or after
    -- the next start, whenever the program ends.
    CREATE TABLE removed_files (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      -- Relative to the data folder.
      path TEXT NOT NULL,
      -- Those of an attachment have others beside them.
      text_path TEXT,
      attachment_id TEXT
    ) STRICT;
    CREATE TRIGGER run_events_removed AFTER DELETE ON run_events
    WHEN OLD.kind = 'tool.result' AND OLD.payload ->> '$.result.path' IS NOT NULL BEGIN
      INSERT INTO removed_files (path) VALUES (OLD.payload ->> '$.result.path');
    END;
    CREATE TRIGGER attachments_removed AFTER DELETE ON attachments BEGIN
      INSERT INTO removed_files (path, text_path, attachment_id) VALUES (OLD.path, OLD.text_path, OLD.id);
    END;
    CREATE INDEX run_events_result_files ON run_events (payload ->> '$.result.path')
      WHERE kind = 'tool.result' AND payload ->> '$.result.path' IS NOT NULL;

    CREATE INDEX task_instances_own_topic ON task_instances (conversation_id) WHERE conversation_id IS NOT NULL;
    CREATE TRIGGER conversations_asked_removed AFTER DELETE ON conversations BEGIN
      DELETE FROM approvals WHERE conversation_id = OLD.id;
      DELETE FROM review_findings WHERE conversation_id = OLD.id;
      DELETE FROM task_instances WHERE source_conversation_id = OLD.id;
      UPDATE task_instances SET conversation_id = NULL WHERE conversation_id = OLD.id;
    END;
    -- What earlier deletions have left, with the rows that refer to it.
    DELETE FROM approvals WHERE conversation_id NOT IN (SELECT id FROM conversations);
    DELETE FROM send_drafts WHERE approval_id NOT IN (SELECT id FROM approvals);
    UPDATE tool_calls SET approval_id = NULL WHERE approval_id NOT IN (SELECT id FROM approvals);
    DELETE FROM review_findings WHERE conversation_id NOT IN (SELECT id FROM conversations);
    DELETE FROM task_instances WHERE source_conversation_id NOT IN (SELECT id FROM conversations);
    DELETE FROM task_attempts WHERE task_id NOT IN (SELECT id FROM task_instances);
  `,
}
