/*
 * Lays out all that hangs on a group: its members, folders and workspace, its tasks with their
 * sources, origins, results and handoffs, and the workflow runs with their steps. Deleting a group
 * cascades through these tables, and from tasks and workflow runs on to the rows below them. A
 * task also goes with its thread conversation, whereas topic_conversation_id is a plain value that
 * no cascade follows. The side tables of a task use task_id as their primary key, so a task has at
 * most one row in each. Conversations and messages must exist before tasks and results are
 * written.
 */
import type { Migration } from '../migration.ts'

/**
 * A member's key is (group_id, bot_id), so a bot that left and joins again has to reuse its row.
 * The same folder path may occur twice in a group if the locations differ. primary_folder_id has
 * no reference, so removing a folder doesn't clear it. At most one handoff can name a given
 * return_of, while many may leave it null. Since group_task_handoffs_step evaluates json_extract
 * on write, a spec that isn't valid JSON makes the insert fail; a valid one without workflowStep
 * is indexed under nulls. Setting a task's status from 'open' to 'done' drops it from
 * group_tasks_open.
 */
export const groups: Migration = {
  number: 60,
  name: 'groups',
  digest: '400418524c5eddaa',
  sql: `
    CREATE TABLE groups (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      coordinator_bot_id TEXT NOT NULL,
      announcement TEXT NOT NULL DEFAULT '',
      auto_round_limit INTEGER NOT NULL DEFAULT 8,
      external_agent_step_context INTEGER NOT NULL DEFAULT 1,
      paused INTEGER NOT NULL DEFAULT 0,
      workplace TEXT NOT NULL DEFAULT '{"kind":"coordinator"}',
      archived_at TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;

    CREATE TABLE group_members (
      group_id TEXT NOT NULL REFERENCES groups (id) ON DELETE CASCADE,
      bot_id TEXT NOT NULL,
      position INTEGER NOT NULL,
      joined_at TEXT NOT NULL,
      left_at TEXT,
      PRIMARY KEY (group_id, bot_id)
    ) STRICT;
    CREATE INDEX group_members_bot ON group_members (bot_id, group_id);

    CREATE TABLE group_folders (
      id TEXT PRIMARY KEY,
      group_id TEXT NOT NULL REFERENCES groups (id) ON DELETE CASCADE,
      path TEXT NOT NULL,
      location TEXT NOT NULL DEFAULT 'local',
      created_at TEXT NOT NULL,
      display_path TEXT,
      position INTEGER NOT NULL,
      UNIQUE (group_id, path, location)
    ) STRICT;

    CREATE TABLE group_workspace (
      group_id TEXT PRIMARY KEY REFERENCES groups (id) ON DELETE CASCADE,
      primary_folder_id TEXT,
      primary_initialized INTEGER NOT NULL DEFAULT 0,
      revision INTEGER NOT NULL
    ) STRICT;

    CREATE TABLE group_member_workspaces (
      task_id TEXT PRIMARY KEY,
      source_conversation_id TEXT NOT NULL,
      group_id TEXT NOT NULL REFERENCES groups (id) ON DELETE CASCADE,
      bot_id TEXT NOT NULL,
      worktree_id TEXT NOT NULL,
      integration_path TEXT NOT NULL,
      execution_location TEXT,
      workspace_revision INTEGER NOT NULL,
      state TEXT NOT NULL,
      error_code TEXT,
      run_id TEXT,
      updated_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX group_member_workspaces_group ON group_member_workspaces (group_id, source_conversation_id);
    CREATE INDEX group_member_workspaces_worktree ON group_member_workspaces (worktree_id);
    CREATE INDEX group_member_workspaces_path ON group_member_workspaces (integration_path, updated_at);
    CREATE INDEX group_member_workspaces_open ON group_member_workspaces (updated_at) WHERE state NOT IN ('integrated', 'removed');

    CREATE TABLE group_tasks (
      id TEXT PRIMARY KEY,
      group_id TEXT NOT NULL REFERENCES groups (id) ON DELETE CASCADE,
      thread_conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      -- The main topic that the thread hangs under.
      topic_conversation_id TEXT NOT NULL,
      assignee_bot_id TEXT NOT NULL,
      created_by_bot_id TEXT NOT NULL,
      title TEXT NOT NULL,
      instructions TEXT NOT NULL,
      execution_mode TEXT NOT NULL DEFAULT 'serial',
      status TEXT NOT NULL DEFAULT 'open' CHECK (status IN ('open', 'done', 'cancelled')),
      summary TEXT,
      created_at TEXT NOT NULL,
      finished_at TEXT,
      quiet_at TEXT,
      model_override TEXT
    ) STRICT;
    CREATE INDEX group_tasks_group ON group_tasks (group_id, created_at, id);
    CREATE INDEX group_tasks_topic ON group_tasks (topic_conversation_id, created_at, id) WHERE quiet_at IS NULL;
    CREATE INDEX group_tasks_open ON group_tasks (group_id, assignee_bot_id, created_at, id) WHERE status = 'open';
    CREATE INDEX group_tasks_thread ON group_tasks (thread_conversation_id);

    CREATE TABLE group_task_sources (
      task_id TEXT PRIMARY KEY REFERENCES group_tasks (id) ON DELETE CASCADE,
      kind TEXT NOT NULL CHECK (kind IN ('coordinator', 'user')),
      message_id TEXT NOT NULL,
      conversation_id TEXT NOT NULL,
      batch_message_id TEXT NOT NULL
    ) STRICT;
    CREATE INDEX group_task_sources_batch ON group_task_sources (batch_message_id);

    CREATE TABLE group_task_origins (
      task_id TEXT PRIMARY KEY REFERENCES group_tasks (id) ON DELETE CASCADE,
      cycle_id TEXT,
      finished_run_id TEXT
    ) STRICT;
    CREATE INDEX group_task_origins_cycle ON group_task_origins (cycle_id) WHERE cycle_id IS NOT NULL;

    CREATE TABLE group_task_results (
      task_id TEXT PRIMARY KEY REFERENCES group_tasks (id) ON DELETE CASCADE,
      message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE
    ) STRICT;
    CREATE INDEX group_task_results_message ON group_task_results (message_id);

    CREATE TABLE group_task_handoffs (
      task_id TEXT PRIMARY KEY REFERENCES group_tasks (id) ON DELETE CASCADE,
      spec TEXT NOT NULL,
      pipeline TEXT,
      base_folder TEXT,
      return_of TEXT,
      state TEXT NOT NULL DEFAULT 'pending',
      result TEXT,
      wake_run_id TEXT,
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE UNIQUE INDEX group_task_handoffs_return ON group_task_handoffs (return_of) WHERE return_of IS NOT NULL;
    CREATE INDEX group_task_handoffs_wake ON group_task_handoffs (wake_run_id) WHERE wake_run_id IS NOT NULL;
    CREATE INDEX group_task_handoffs_step ON group_task_handoffs
      (json_extract(spec, '$.workflowStep.workflowRunId'), json_extract(spec, '$.workflowStep.stepId'));

    CREATE TABLE group_cycles (
      group_id TEXT PRIMARY KEY REFERENCES groups (id) ON DELETE CASCADE,
      cycle_id TEXT NOT NULL,
      limited INTEGER NOT NULL DEFAULT 0,
      updated_at TEXT
    ) STRICT;

    -- A started plan's run has the id of the plan's card.
    CREATE TABLE group_workflow_runs (
      id TEXT PRIMARY KEY,
      group_id TEXT NOT NULL REFERENCES groups (id) ON DELETE CASCADE,
      cycle_id TEXT NOT NULL,
      coordinator_bot_id TEXT,
      source_message_id TEXT,
      budget_root_run_id TEXT,
      status TEXT NOT NULL,
      workflow_json TEXT NOT NULL DEFAULT '{}',
      version INTEGER NOT NULL DEFAULT 0,
      created_at TEXT,
      updated_at TEXT,
      finished_at TEXT
    ) STRICT;
    CREATE INDEX group_workflow_runs_cycle ON group_workflow_runs (group_id, cycle_id);
    CREATE INDEX group_workflow_runs_source ON group_workflow_runs (source_message_id) WHERE source_message_id IS NOT NULL;

    CREATE TABLE group_workflow_steps (
      workflow_run_id TEXT NOT NULL REFERENCES group_workflow_runs (id) ON DELETE CASCADE,
      step_id TEXT NOT NULL,
      task_id TEXT,
      status TEXT NOT NULL,
      decision_message_id TEXT,
      PRIMARY KEY (workflow_run_id, step_id)
    ) STRICT;
    CREATE INDEX group_workflow_steps_task ON group_workflow_steps (task_id) WHERE task_id IS NOT NULL;
  `,
}
