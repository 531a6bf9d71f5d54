/*
 * Holds the messages of a conversation and what hangs on them: attachments and links to them,
 * approvals, tool calls, drafts to send and retry boundaries. Two triggers keep last_message_at on
 * the conversation in step with inserts and deletes, so a list of conversations can sort by it
 * without reading messages. Deleting a message cascades to its attachments, tool calls and
 * approvals, and from an approval on to its draft. A tool call outlives its approval, though, and
 * merely loses the approval_id. The conversations table with its last_message_at column must exist
 * before a message is written.
 */
import type { Migration } from '../migration.ts'

/**
 * The insert trigger only moves the time forward: with last_message_at at 10:05, a message stamped
 * 10:03 changes nothing. The delete trigger recalculates only if the deleted message carried that
 * newest time, and sets null when no message is left. Both compare text, so created_at needs one
 * format that sorts by time. Changing created_at later fires neither trigger. The plan indexes
 * evaluate json_extract on write, so usage has to be null or valid JSON, or the insert fails. An
 * approval without a message_id isn't reached by the cascade from messages. Deleting an attachment
 * also removes the links that other messages have to it.
 */
export const messages: Migration = {
  number: 30,
  name: 'messages',
  digest: 'a5506edacc71be30',
  sql: `
    CREATE TABLE messages (
      id TEXT PRIMARY KEY,
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      role TEXT NOT NULL CHECK (role IN ('user', 'assistant', 'error')),
      content TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('streaming', 'done', 'error', 'aborted')),
      run_id TEXT,
      error_code TEXT,
      usage TEXT,
      bot_id TEXT,
      mentions TEXT NOT NULL DEFAULT '[]',
      routine_trigger TEXT,
      task_result_id TEXT,
      import_id TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
    -- Every index ends with the row's number, so equal times keep the order of insertion.
    CREATE INDEX messages_topic ON messages (conversation_id, created_at);
    CREATE INDEX messages_speaker ON messages (conversation_id, bot_id);
    CREATE INDEX messages_run ON messages (run_id) WHERE run_id IS NOT NULL;
    CREATE INDEX messages_import ON messages (import_id) WHERE import_id IS NOT NULL;
    CREATE INDEX messages_plans ON messages (conversation_id) WHERE json_extract(usage, '$.groupPlan') IS NOT NULL;
    CREATE INDEX messages_plan_events ON messages (conversation_id)
      WHERE json_extract(usage, '$.groupWorkflowDecision') IS NOT NULL
        OR json_extract(usage, '$.groupPlanLimit') IS NOT NULL
        OR json_extract(usage, '$.groupPlanConclusion') IS NOT NULL
        OR json_extract(usage, '$.groupPlanDone') IS NOT NULL;

    CREATE TRIGGER messages_newest_added AFTER INSERT ON messages BEGIN
      UPDATE conversations SET last_message_at = NEW.created_at
      WHERE id = NEW.conversation_id AND (last_message_at IS NULL OR last_message_at < NEW.created_at);
    END;
    CREATE TRIGGER messages_newest_removed AFTER DELETE ON messages BEGIN
      UPDATE conversations
      SET last_message_at = (SELECT max(created_at) FROM messages WHERE conversation_id = OLD.conversation_id)
      WHERE id = OLD.conversation_id AND last_message_at = OLD.created_at;
    END;

    CREATE TABLE attachments (
      id TEXT PRIMARY KEY,
      message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
      kind TEXT NOT NULL CHECK (kind IN ('image', 'file')),
      name TEXT NOT NULL,
      mime_type TEXT NOT NULL,
      size INTEGER NOT NULL,
      width INTEGER,
      height INTEGER,
      path TEXT NOT NULL,
      text_path TEXT,
      truncated INTEGER NOT NULL DEFAULT 0,
      sent_percent REAL,
      created_at TEXT NOT NULL,
      owner_bot_id TEXT,
      source_attachment_id TEXT
    ) STRICT;
    CREATE INDEX attachments_message ON attachments (message_id);

    CREATE TABLE message_attachment_links (
      message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
      attachment_id TEXT NOT NULL REFERENCES attachments (id) ON DELETE CASCADE,
      PRIMARY KEY (message_id, attachment_id)
    ) STRICT, WITHOUT ROWID;
    CREATE INDEX message_attachment_links_attachment ON message_attachment_links (attachment_id);

    CREATE TABLE approvals (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      conversation_id TEXT,
      run_id TEXT,
      message_id TEXT REFERENCES messages (id) ON DELETE CASCADE,
      tool_call_id TEXT,
      routine_run_id TEXT,
      request TEXT NOT NULL DEFAULT '{}',
      status TEXT NOT NULL DEFAULT 'pending',
      remembered INTEGER NOT NULL DEFAULT 0,
      risk TEXT NOT NULL DEFAULT 'normal',
      created_at TEXT NOT NULL,
      expires_at TEXT NOT NULL,
      resolved_at TEXT
    ) STRICT;
    CREATE INDEX approvals_run ON approvals (run_id, status);
    CREATE INDEX approvals_message ON approvals (message_id);
    CREATE INDEX approvals_topic ON approvals (conversation_id, created_at, id);
    CREATE INDEX approvals_pending ON approvals (bot_id, created_at, id) WHERE status = 'pending';
    CREATE INDEX approvals_pending_runs ON approvals (run_id) WHERE status = 'pending';

    CREATE TABLE tool_calls (
      id TEXT PRIMARY KEY,
      message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
      tool_call_id TEXT NOT NULL,
      tool TEXT NOT NULL,
      summary TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('pending', 'running', 'done', 'error', 'blocked', 'aborted')),
      exit_code INTEGER,
      duration_ms INTEGER,
      log_path TEXT,
      created_at TEXT NOT NULL,
      finished_at TEXT,
      denial_reason TEXT,
      code_analysis TEXT,
      settings_action TEXT,
      input_translation TEXT,
      yolo_risk TEXT,
      approval_id TEXT REFERENCES approvals (id) ON DELETE SET NULL
    ) STRICT;
    CREATE INDEX tool_calls_message ON tool_calls (message_id, created_at);
    CREATE INDEX tool_calls_approval ON tool_calls (approval_id) WHERE approval_id IS NOT NULL;
    CREATE INDEX tool_calls_open ON tool_calls (status) WHERE status IN ('pending', 'running');

    CREATE TABLE send_drafts (
      approval_id TEXT PRIMARY KEY REFERENCES approvals (id) ON DELETE CASCADE,
      connector_id TEXT NOT NULL,
      identity TEXT NOT NULL,
      target TEXT NOT NULL,
      content_digest TEXT NOT NULL,
      content_length INTEGER NOT NULL,
      status TEXT NOT NULL,
      payload TEXT NOT NULL,
      edited INTEGER NOT NULL DEFAULT 0,
      dispatch_started INTEGER NOT NULL DEFAULT 0,
      resolved_at TEXT
    ) STRICT;
    CREATE INDEX send_drafts_status ON send_drafts (status);

    -- Where the agent session of a topic was cut for a retry of one of its messages.
    CREATE TABLE conversation_retry_boundaries (
      message_id TEXT PRIMARY KEY REFERENCES messages (id) ON DELETE CASCADE,
      session_file TEXT
    ) STRICT;
  `,
}
