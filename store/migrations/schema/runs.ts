/*
 * Creates the tables in which runs are recorded, together with what is written while they work:
 * their events, recovery data, continuation state, background commands, tool calls, reviews and
 * evidence. Most of these tables name their run by id without a foreign key, so deletion is
 * governed by the two triggers at the end. Deleting a topic cascades to its runs, and each run
 * that goes fires its own trigger, which removes the rows that depend on it. The topics have to
 * exist before this SQL runs, because one trigger is attached to their table.
 */
import type { Migration } from '../migration.ts'

/**
 * A status that counts as unfinished has to stand both in the CHECK and in the condition of
 * runs_unfinished. SQLite uses a partial index only if the query's own condition implies the
 * index's. Invalid workflow_json gives a NULL workflow_skill_id: '{"skillId":"a"}' yields 'a',
 * 'oops' yields NULL. Without json_valid, storing 'oops' would fail when the index is written.
 * summary_json has no such guard, so it must be valid JSON. Ledgers, intents and budgets go only
 * with the root run itself, while delivery_evidence outlives its runs and goes with the topic.
 * Tables named inside a trigger are looked up when it fires.
 */
export const runs: Migration = {
  number: 40,
  name: 'runs',
  digest: '3da5dd6ab8fdb4f4',
  sql: `
    CREATE TABLE runs (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      group_id TEXT,
      kind TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('queued', 'running', 'waiting', 'stopping', 'done', 'error', 'aborted')),
      message_id TEXT,
      user_message_id TEXT,
      task_id TEXT,
      cycle_id TEXT,
      automatic INTEGER NOT NULL DEFAULT 0,
      parent_run_id TEXT,
      after_run_id TEXT,
      ancestry TEXT NOT NULL DEFAULT '[]',
      trigger_key TEXT,
      created_at TEXT NOT NULL,
      started_at TEXT,
      finished_at TEXT,
      session_file TEXT,
      stop_reason TEXT,
      error_code TEXT,
      runner_device_id TEXT,
      -- 1 once the event log holds the run's seal, so that start-up finds the unsealed ones without reading the others.
      sealed INTEGER NOT NULL DEFAULT 0
    ) STRICT;
    CREATE INDEX runs_created ON runs (created_at, id);
    CREATE INDEX runs_topic ON runs (conversation_id, created_at, id);
    CREATE INDEX runs_topic_bot ON runs (conversation_id, bot_id);
    CREATE INDEX runs_bot ON runs (bot_id, created_at, id);
    CREATE INDEX runs_group ON runs (group_id, cycle_id) WHERE group_id IS NOT NULL;
    CREATE INDEX runs_group_created ON runs (group_id, created_at, id) WHERE group_id IS NOT NULL;
    CREATE INDEX runs_task ON runs (task_id, created_at, id) WHERE task_id IS NOT NULL;
    CREATE INDEX runs_parent ON runs (parent_run_id) WHERE parent_run_id IS NOT NULL;
    CREATE INDEX runs_message ON runs (message_id) WHERE message_id IS NOT NULL;
    CREATE INDEX runs_user_message ON runs (user_message_id) WHERE user_message_id IS NOT NULL;
    CREATE INDEX runs_trigger ON runs (trigger_key) WHERE trigger_key IS NOT NULL;
    CREATE INDEX runs_session ON runs (session_file) WHERE session_file IS NOT NULL;
    CREATE INDEX runs_unfinished ON runs (status) WHERE status IN ('queued', 'running', 'waiting', 'stopping');
    CREATE INDEX runs_unsealed ON runs (id) WHERE sealed = 0 AND finished_at IS NOT NULL;

    -- AUTOINCREMENT keeps a reader's cursor right: no number is ever given twice, even after a clean-up.
    CREATE TABLE run_events (
      seq INTEGER PRIMARY KEY AUTOINCREMENT,
      run_id TEXT,
      conversation_id TEXT,
      kind TEXT NOT NULL,
      at TEXT NOT NULL,
      payload TEXT NOT NULL,
      session_entry_id TEXT
    ) STRICT;
    CREATE INDEX run_events_run ON run_events (run_id, seq);

    CREATE TABLE run_recovery (
      run_id TEXT PRIMARY KEY,
      root_run_id TEXT,
      resumed_from TEXT,
      workflow_json TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      workflow_skill_id TEXT AS (CASE WHEN json_valid(workflow_json) THEN workflow_json ->> '$.skillId' END) VIRTUAL
    ) STRICT;
    CREATE INDEX run_recovery_workflow_skill ON run_recovery (workflow_skill_id) WHERE workflow_skill_id IS NOT NULL;

    CREATE TABLE continuation_ledgers (
      root_run_id TEXT PRIMARY KEY,
      used INTEGER NOT NULL,
      idle_todo INTEGER NOT NULL,
      idle_parent INTEGER NOT NULL,
      idle_summary INTEGER NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;

    CREATE TABLE continuation_intents (
      id TEXT PRIMARY KEY,
      root_run_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      subject_id TEXT NOT NULL,
      bot_id TEXT NOT NULL,
      conversation_id TEXT NOT NULL,
      run_id TEXT,
      authority_ref TEXT,
      plan_version INTEGER,
      plan_fingerprint TEXT,
      progress INTEGER,
      trigger_id TEXT,
      group_id TEXT,
      task_id TEXT,
      pause_state TEXT NOT NULL,
      pause_reason TEXT,
      task_version INTEGER,
      dispatched_run_id TEXT,
      created_at TEXT NOT NULL,
      UNIQUE (root_run_id, kind, subject_id)
    ) STRICT;
    CREATE INDEX continuation_intents_root ON continuation_intents (root_run_id, created_at, id);
    CREATE INDEX continuation_intents_topic ON continuation_intents (conversation_id, created_at, id);

    CREATE TABLE parked_unattended_runs (
      run_id TEXT PRIMARY KEY,
      created_at TEXT
    ) STRICT;

    CREATE TABLE background_commands (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      conversation_id TEXT,
      group_id TEXT,
      run_id TEXT NOT NULL,
      tool_call_id TEXT NOT NULL,
      command TEXT NOT NULL,
      log_path TEXT NOT NULL,
      status TEXT NOT NULL DEFAULT 'running',
      stop_reason TEXT,
      exit_code INTEGER,
      started_at TEXT NOT NULL,
      ended_at TEXT,
      process_group INTEGER,
      processes TEXT NOT NULL DEFAULT '[]'
    ) STRICT;
    CREATE INDEX background_commands_run ON background_commands (run_id);
    CREATE INDEX background_commands_topic ON background_commands (conversation_id);

    CREATE TABLE background_completion_runs (
      job_id TEXT NOT NULL,
      run_id TEXT NOT NULL,
      PRIMARY KEY (job_id, run_id)
    ) STRICT, WITHOUT ROWID;
    CREATE INDEX background_completion_runs_run ON background_completion_runs (run_id);

    CREATE TABLE tool_executions (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      run_id TEXT NOT NULL,
      root_run_id TEXT NOT NULL,
      attempt_id TEXT NOT NULL,
      tool_call_id TEXT NOT NULL,
      tool TEXT NOT NULL,
      effect_class TEXT NOT NULL,
      args_digest TEXT NOT NULL,
      ordinal INTEGER NOT NULL,
      idempotency_key TEXT NOT NULL UNIQUE,
      state TEXT NOT NULL,
      attempts INTEGER NOT NULL DEFAULT 1,
      result_digest TEXT,
      result_summary TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      finished_at TEXT
    ) STRICT;
    CREATE INDEX tool_executions_identity ON tool_executions (root_run_id, tool, args_digest, ordinal);
    CREATE INDEX tool_executions_run ON tool_executions (run_id, created_at, id);
    CREATE INDEX tool_executions_uncertain ON tool_executions (state) WHERE state IN ('started', 'unknown');

    CREATE TABLE review_executions (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      conversation_id TEXT NOT NULL,
      parent_run_id TEXT NOT NULL,
      tool_call_id TEXT NOT NULL,
      task_id TEXT,
      summary_json TEXT NOT NULL,
      source_json TEXT NOT NULL,
      root TEXT NOT NULL,
      snapshot_bytes INTEGER NOT NULL,
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX review_executions_topic ON review_executions (conversation_id, bot_id, created_at, id);
    CREATE INDEX review_executions_root ON review_executions (root, created_at, id);
    CREATE INDEX review_executions_call ON review_executions (parent_run_id, tool_call_id);
    CREATE INDEX review_executions_task ON review_executions (task_id) WHERE task_id IS NOT NULL;
    CREATE INDEX review_executions_snapshots ON review_executions (created_at) WHERE snapshot_bytes > 0;
    CREATE INDEX review_executions_open ON review_executions (id)
      WHERE summary_json ->> '$.status' IN ('capturing', 'queued', 'running');

    CREATE TABLE review_findings (
      id TEXT PRIMARY KEY,
      run_id TEXT NOT NULL,
      bot_id TEXT NOT NULL,
      conversation_id TEXT NOT NULL,
      root TEXT NOT NULL,
      path TEXT NOT NULL,
      line INTEGER,
      end_line INTEGER,
      severity TEXT NOT NULL,
      message TEXT NOT NULL,
      state TEXT NOT NULL DEFAULT 'open',
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX review_findings_run ON review_findings (run_id, created_at, id);
    CREATE INDEX review_findings_topic ON review_findings (conversation_id, root, created_at, id);

    CREATE TABLE delivery_evidence (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      conversation_id TEXT NOT NULL,
      root_run_id TEXT NOT NULL,
      run_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      source_id TEXT NOT NULL,
      payload_json TEXT NOT NULL,
      created_at TEXT NOT NULL,
      UNIQUE (root_run_id, kind, source_id)
    ) STRICT;
    CREATE INDEX delivery_evidence_topic ON delivery_evidence (conversation_id, bot_id, created_at, id);

    -- What only makes sense with its run or its topic goes with it. Background commands, reviews, checkpoints and
    -- recorded file changes stay: files on disk belong to them, and their own clean-up removes both.
    CREATE TRIGGER runs_removed AFTER DELETE ON runs BEGIN
      DELETE FROM run_events WHERE run_id = OLD.id;
      DELETE FROM run_recovery WHERE run_id = OLD.id;
      DELETE FROM parked_unattended_runs WHERE run_id = OLD.id;
      DELETE FROM background_completion_runs WHERE run_id = OLD.id;
      DELETE FROM tool_executions WHERE run_id = OLD.id;
      DELETE FROM execution_budgets WHERE root_run_id = OLD.id;
      DELETE FROM continuation_ledgers WHERE root_run_id = OLD.id;
      DELETE FROM continuation_intents WHERE root_run_id = OLD.id;
      DELETE FROM settings WHERE key = 'acp-group-stop:' || OLD.id;
    END;
    CREATE TRIGGER conversations_removed AFTER DELETE ON conversations BEGIN
      DELETE FROM continuation_intents WHERE conversation_id = OLD.id;
      DELETE FROM delivery_evidence WHERE conversation_id = OLD.id;
      DELETE FROM execution_todo WHERE conversation_id = OLD.id;
      DELETE FROM settings WHERE key IN ('acp-group-roots:' || OLD.id, 'acp-group-previous:' || OLD.id);
    END;
  `,
}
