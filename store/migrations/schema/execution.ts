/*
 * Creates the tables for work in progress and for its record: budgets by root run, the current
 * plan of each topic and Bot, child tasks with the runs that attempted them, grants, the audit
 * log, connectors and secrets. Entries of the audit log pass through triggers that keep daily
 * totals in audit_log_days. Most links between these tables are plain ids without references, so
 * deleting a row elsewhere leaves them in place; only task_attempts goes with its task.
 */
import { legacyInternalConnectorSummaries } from '#contract/audit/methods.ts'

import type { Migration } from '../migration.ts'

/**
 * Turns the summaries a and b into 'a', 'b' for the IN list below. A summary must not contain a
 * single quote, which would end its literal early. The result is part of the step's SQL, so a
 * change to the imported list also changes the digest.
 */
const legacySummaries = legacyInternalConnectorSummaries.map((summary) => `'${summary}'`).join(', ')

/**
 * SQLite computes category and internal from each entry. An entry counts as internal if its detail
 * says so, or if it is a connector.changed with one of the legacy summaries. In audit_log_days the
 * coalesce calls replace null, since a null key would never meet the conflict that adds to the
 * count. Two entries of the same day and sort give one row with count 2; deleting one brings it to
 * 1, and a row at 0 stays. The triggers follow inserts and deletes only, so the counted columns of
 * a written entry must not change.
 */
export const execution: Migration = {
  number: 50,
  name: 'execution',
  digest: 'd18b9261996f2f0d',
  sql: `
    CREATE TABLE execution_budgets (
      root_run_id TEXT PRIMARY KEY,
      snapshot_json TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;

    CREATE TABLE execution_todo (
      conversation_id TEXT NOT NULL,
      bot_id TEXT NOT NULL,
      goal TEXT NOT NULL DEFAULT '',
      items_json TEXT NOT NULL DEFAULT '[]',
      source_json TEXT,
      version INTEGER NOT NULL,
      updated_at TEXT,
      PRIMARY KEY (conversation_id, bot_id)
    ) STRICT;

    CREATE TABLE task_instances (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      conversation_id TEXT,
      source_conversation_id TEXT,
      parent_task_id TEXT,
      root_run_id TEXT NOT NULL,
      parent_run_id TEXT NOT NULL,
      source_tool_call_id TEXT,
      run_id TEXT,
      title TEXT NOT NULL DEFAULT '',
      prompt TEXT NOT NULL DEFAULT '',
      status TEXT NOT NULL,
      version INTEGER NOT NULL DEFAULT 0,
      authority_json TEXT NOT NULL DEFAULT '{}',
      result TEXT,
      result_truncated INTEGER NOT NULL DEFAULT 0,
      needs_verification INTEGER NOT NULL DEFAULT 0,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      archived_at TEXT,
      deleted_at TEXT
    ) STRICT;
    CREATE INDEX task_instances_root ON task_instances (root_run_id, parent_run_id);
    CREATE INDEX task_instances_topic ON task_instances (source_conversation_id, bot_id, created_at, id);
    CREATE INDEX task_instances_live ON task_instances (bot_id) WHERE status IN ('queued', 'running', 'stopping');

    CREATE TABLE task_attempts (
      task_id TEXT NOT NULL REFERENCES task_instances (id) ON DELETE CASCADE,
      run_id TEXT NOT NULL,
      PRIMARY KEY (task_id, run_id)
    ) STRICT;
    CREATE INDEX task_attempts_run ON task_attempts (run_id);

    CREATE TABLE grants (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      group_id TEXT,
      category TEXT NOT NULL,
      scope TEXT NOT NULL,
      created_at TEXT NOT NULL,
      revoked_at TEXT
    ) STRICT;
    CREATE INDEX grants_bot ON grants (bot_id, created_at, id);
    CREATE INDEX grants_group ON grants (group_id, created_at, id) WHERE group_id IS NOT NULL;

    CREATE TABLE audit_log (
      id TEXT PRIMARY KEY,
      at TEXT NOT NULL,
      bot_id TEXT NOT NULL,
      group_id TEXT,
      run_id TEXT,
      kind TEXT NOT NULL,
      summary TEXT NOT NULL DEFAULT '',
      detail TEXT NOT NULL DEFAULT '{}',
      category TEXT AS (detail ->> '$.category') STORED,
      internal INTEGER AS (coalesce(detail ->> '$.internal', 0)
        OR kind = 'connector.changed' AND summary IN (${legacySummaries})) STORED
    ) STRICT;
    CREATE INDEX audit_log_at ON audit_log (at, id);
    CREATE INDEX audit_log_bot ON audit_log (bot_id, at, id);
    CREATE INDEX audit_log_bot_kind ON audit_log (bot_id, kind, at, id);
    CREATE INDEX audit_log_group ON audit_log (group_id, at, id) WHERE group_id IS NOT NULL;
    CREATE INDEX audit_log_group_kind ON audit_log (group_id, kind, at, id) WHERE group_id IS NOT NULL;
    CREATE INDEX audit_log_kind ON audit_log (kind, at, id);
    CREATE INDEX audit_log_run ON audit_log (run_id, at, id) WHERE run_id IS NOT NULL;
    CREATE INDEX audit_log_memory ON audit_log (json_extract(detail, '$.memoryId'), at) WHERE kind = 'memory.changed';

    -- How many entries of each sort a day has, kept by triggers: the activity log counts them again after every action.
    CREATE TABLE audit_log_days (
      day TEXT NOT NULL,
      bot_id TEXT NOT NULL,
      group_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      category TEXT NOT NULL,
      internal INTEGER NOT NULL,
      count INTEGER NOT NULL,
      PRIMARY KEY (day, bot_id, group_id, kind, category, internal)
    ) STRICT, WITHOUT ROWID;
    CREATE TRIGGER audit_log_added AFTER INSERT ON audit_log BEGIN
      INSERT INTO audit_log_days
      VALUES (substr(NEW.at, 1, 10), NEW.bot_id, coalesce(NEW.group_id, ''), NEW.kind, coalesce(NEW.category, ''), NEW.internal, 1)
      ON CONFLICT DO UPDATE SET count = count + 1;
    END;
    CREATE TRIGGER audit_log_removed AFTER DELETE ON audit_log BEGIN
      UPDATE audit_log_days SET count = count - 1
      WHERE day = substr(OLD.at, 1, 10) AND bot_id = OLD.bot_id AND group_id = coalesce(OLD.group_id, '') AND kind = OLD.kind
        AND category = coalesce(OLD.category, '') AND internal = OLD.internal;
    END;

    CREATE TABLE connectors (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL
    ) STRICT;

    CREATE TABLE secrets (
      scope TEXT NOT NULL,
      name TEXT NOT NULL,
      -- As the system's secure storage encrypted it; nothing here can read it.
      cipher BLOB NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      PRIMARY KEY (scope, name)
    ) STRICT;
  `,
}
