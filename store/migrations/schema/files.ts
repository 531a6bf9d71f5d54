/*
 * Creates the tables for work on files, in four areas: managed git worktrees with their
 * allocations, bindings and git operations; checkpoints with their items and restores; the log of
 * file changes per run; and images with their workspace receipts. A restore item hangs on both its
 * restore and its checkpoint item, so deleting a checkpoint clears items, restores and restore
 * items by cascade. Deleting a run likewise clears its image row and, through that, the receipts.
 * The worktree tables, the checkpoints and the change log carry no reference to a run or a
 * worktree, so their rows stay until a statement deletes them.
 */
import type { Migration } from '../migration.ts'

/**
 * Writes to image_artifacts need the runs table once foreign keys are enforced. Several
 * allocations can wait with a null consumed_by, since UNIQUE ignores nulls, but one consumer can
 * take only one. A run has at most one checkpoint per root, and a checkpoint one item per path.
 * The partial indexes serve only queries whose WHERE implies the same condition, such as state <>
 * 'removed'. For file_checkpoints_folder a query must repeat the ->> expressions, and the JSON
 * type matters: {"inode":42} is indexed as a number and {"inode":"42"} as text, and the two don't
 * compare equal.
 */
export const files: Migration = {
  number: 80,
  name: 'files',
  digest: '2a9f34637732120d',
  sql: `
    CREATE TABLE managed_worktrees (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      source_path TEXT NOT NULL,
      path TEXT NOT NULL,
      common_dir TEXT NOT NULL,
      branch TEXT NOT NULL,
      base_head TEXT NOT NULL,
      head TEXT,
      source_identity_json TEXT NOT NULL,
      identity_json TEXT,
      state TEXT NOT NULL,
      version INTEGER NOT NULL DEFAULT 1,
      request_id TEXT NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX managed_worktrees_request ON managed_worktrees (request_id);
    CREATE INDEX managed_worktrees_path ON managed_worktrees (path);
    CREATE INDEX managed_worktrees_project ON managed_worktrees (common_dir, id) WHERE state <> 'removed';
    CREATE INDEX managed_worktrees_source ON managed_worktrees (source_path) WHERE state <> 'removed';
    CREATE INDEX managed_worktrees_bot ON managed_worktrees (bot_id, source_path);

    CREATE TABLE worktree_allocations (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      scope_key TEXT NOT NULL,
      parent_path TEXT NOT NULL,
      identity_json TEXT NOT NULL,
      expires_at TEXT NOT NULL,
      created_at TEXT NOT NULL,
      consumed_by TEXT UNIQUE
    ) STRICT;

    CREATE TABLE managed_worktree_bindings (
      scope_key TEXT PRIMARY KEY,
      worktree_id TEXT NOT NULL,
      bot_id TEXT NOT NULL,
      identity_json TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX managed_worktree_bindings_worktree ON managed_worktree_bindings (worktree_id);

    CREATE TABLE managed_git_operations (
      id TEXT PRIMARY KEY,
      worktree_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      state TEXT NOT NULL,
      expected_json TEXT NOT NULL,
      observed_json TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX managed_git_operations_worktree ON managed_git_operations (worktree_id);

    CREATE TABLE file_checkpoints (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      run_id TEXT NOT NULL,
      scope_key TEXT NOT NULL,
      root TEXT NOT NULL,
      identity_json TEXT NOT NULL,
      state TEXT NOT NULL,
      version INTEGER NOT NULL,
      truncated INTEGER NOT NULL DEFAULT 0,
      -- What the images of its items take, so that the quota is checked without reading them.
      image_bytes INTEGER NOT NULL DEFAULT 0,
      created_at TEXT NOT NULL,
      UNIQUE (run_id, root)
    ) STRICT;
    CREATE INDEX file_checkpoints_scope ON file_checkpoints (scope_key, root);
    CREATE INDEX file_checkpoints_kept ON file_checkpoints (created_at) WHERE state <> 'expired';
    CREATE INDEX file_checkpoints_folder ON file_checkpoints (identity_json ->> '$.inode', identity_json ->> '$.device')
      WHERE state <> 'expired';

    CREATE TABLE file_checkpoint_items (
      id TEXT PRIMARY KEY,
      checkpoint_id TEXT NOT NULL REFERENCES file_checkpoints (id) ON DELETE CASCADE,
      path TEXT NOT NULL,
      kind TEXT NOT NULL,
      before_json TEXT,
      after_json TEXT,
      reason TEXT,
      UNIQUE (checkpoint_id, path)
    ) STRICT;

    CREATE TABLE file_restore_operations (
      id TEXT PRIMARY KEY,
      checkpoint_id TEXT NOT NULL REFERENCES file_checkpoints (id) ON DELETE CASCADE,
      state TEXT NOT NULL,
      recovery_path TEXT NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX file_restore_operations_checkpoint ON file_restore_operations (checkpoint_id);

    CREATE TABLE file_restore_items (
      restore_id TEXT NOT NULL REFERENCES file_restore_operations (id) ON DELETE CASCADE,
      item_id TEXT NOT NULL REFERENCES file_checkpoint_items (id) ON DELETE CASCADE,
      state TEXT NOT NULL,
      reason TEXT,
      PRIMARY KEY (restore_id, item_id)
    ) STRICT;
    CREATE INDEX file_restore_items_item ON file_restore_items (item_id);

    CREATE TABLE run_file_changes (
      id TEXT PRIMARY KEY,
      run_id TEXT NOT NULL,
      bot_id TEXT NOT NULL,
      root TEXT NOT NULL,
      path TEXT NOT NULL,
      kind TEXT NOT NULL,
      before_ref TEXT,
      after_ref TEXT,
      before_mode INTEGER,
      after_mode INTEGER,
      root_device TEXT,
      root_inode TEXT,
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX run_file_changes_run ON run_file_changes (run_id, created_at);
    CREATE INDEX run_file_changes_created ON run_file_changes (created_at);
    CREATE INDEX run_file_changes_bot ON run_file_changes (bot_id, created_at);

    CREATE TABLE image_artifacts (
      source_run_id TEXT PRIMARY KEY REFERENCES runs (id) ON DELETE CASCADE,
      source_message_id TEXT NOT NULL,
      source_bot_id TEXT NOT NULL,
      target TEXT NOT NULL,
      model TEXT NOT NULL,
      created_at TEXT NOT NULL,
      generation_succeeded_at TEXT,
      saving_run_id TEXT
    ) STRICT;

    CREATE TABLE image_workspace_receipts (
      key TEXT PRIMARY KEY,
      source_run_id TEXT NOT NULL REFERENCES image_artifacts (source_run_id) ON DELETE CASCADE,
      attachment_id TEXT NOT NULL,
      receipt TEXT NOT NULL,
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX image_workspace_receipts_run ON image_workspace_receipts (source_run_id);
  `,
}
