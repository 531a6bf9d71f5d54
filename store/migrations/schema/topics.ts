/*
 * Creates the conversations and what surrounds them: import jobs, the folders and session files of
 * a topic, a group's current topic, and the entries and groups of the sidebar. Conversations are
 * the centre, and rows that refer to them by foreign key disappear with them. Threads refer to
 * their parent conversation in the same table, so deleting a parent also takes its threads. Import
 * jobs and sidebar entries have no such link and must be cleaned up separately.
 */
import type { Migration } from '../migration.ts'

/**
 * A Bot's row can't be deleted while a conversation names it, because that reference has no
 * cascade, unlike those to groups and parent threads. A folder can be writable only while it is
 * attached to the same topic: the pair refers to topic_folders, so detaching the folder also
 * withdraws the right to write. Each group has at most one current topic, and deleting that topic
 * leaves the group without one. The partial indexes serve only queries that repeat their
 * conditions, such as archived_at IS NULL. Positions in the sidebar may repeat, and the id then
 * decides.
 */
export const topics: Migration = {
  number: 20,
  name: 'topics',
  digest: 'f9c0e52be89abf36',
  sql: `
    -- Rows of an import show only while its job is completed and nothing is removing them.
    CREATE TABLE import_jobs (
      id TEXT PRIMARY KEY,
      source TEXT,
      state TEXT NOT NULL,
      cleanup_phase TEXT,
      removed_messages INTEGER NOT NULL DEFAULT 0,
      removed_topics INTEGER NOT NULL DEFAULT 0,
      created_at TEXT,
      updated_at TEXT
    ) STRICT;
    CREATE INDEX import_jobs_cleanup ON import_jobs (cleanup_phase) WHERE cleanup_phase IS NOT NULL;

    CREATE TABLE conversations (
      id TEXT PRIMARY KEY,
      kind TEXT NOT NULL CHECK (kind IN ('dm', 'group', 'thread')),
      -- Nothing of a Bot may be lost by deleting only its row.
      bot_id TEXT REFERENCES bots (id),
      vesk_session_file TEXT,
      group_id TEXT REFERENCES groups (id) ON DELETE CASCADE,
      thread_of TEXT REFERENCES conversations (id) ON DELETE CASCADE,
      routine_id TEXT,
      workplace_folder_id TEXT,
      workplace_revision INTEGER NOT NULL DEFAULT 0,
      title TEXT NOT NULL DEFAULT '',
      archived_at TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      import_source TEXT,
      import_id TEXT,
      model_override TEXT,
      internal_task_id TEXT,
      acp_session INTEGER NOT NULL DEFAULT 0,
      -- The time of the newest message, kept by triggers: the sidebar orders by it without reading messages.
      last_message_at TEXT
    ) STRICT;
    CREATE INDEX conversations_bot ON conversations (bot_id) WHERE bot_id IS NOT NULL;
    CREATE INDEX conversations_listed ON conversations (bot_id, updated_at, id)
      WHERE archived_at IS NULL AND internal_task_id IS NULL AND import_id IS NULL;
    CREATE INDEX conversations_titles ON conversations (updated_at, id, title) WHERE archived_at IS NULL AND internal_task_id IS NULL;
    CREATE INDEX conversations_bot_activity ON conversations (bot_id, last_message_at) WHERE internal_task_id IS NULL;
    CREATE INDEX conversations_group_activity ON conversations (group_id, last_message_at) WHERE internal_task_id IS NULL;
    CREATE INDEX conversations_group_updated ON conversations (group_id, kind, updated_at, id) WHERE group_id IS NOT NULL;
    CREATE INDEX conversations_group_created ON conversations (group_id, kind, created_at, id) WHERE group_id IS NOT NULL;
    CREATE INDEX conversations_threads ON conversations (thread_of) WHERE thread_of IS NOT NULL;
    CREATE INDEX conversations_import ON conversations (import_id) WHERE import_id IS NOT NULL;
    CREATE INDEX conversations_routine ON conversations (routine_id) WHERE routine_id IS NOT NULL;

    CREATE TABLE group_current_topics (
      group_id TEXT PRIMARY KEY REFERENCES groups (id) ON DELETE CASCADE,
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE
    ) STRICT;
    CREATE INDEX group_current_topics_conversation ON group_current_topics (conversation_id);

    CREATE TABLE topic_folders (
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      bot_id TEXT NOT NULL,
      folder_id TEXT NOT NULL REFERENCES working_folders (id) ON DELETE CASCADE,
      position INTEGER NOT NULL,
      PRIMARY KEY (conversation_id, folder_id)
    ) STRICT;
    CREATE INDEX topic_folders_folder ON topic_folders (folder_id);

    CREATE TABLE topic_writable_folders (
      conversation_id TEXT NOT NULL,
      folder_id TEXT NOT NULL,
      PRIMARY KEY (conversation_id, folder_id),
      FOREIGN KEY (conversation_id, folder_id) REFERENCES topic_folders (conversation_id, folder_id) ON DELETE CASCADE
    ) STRICT, WITHOUT ROWID;

    CREATE TABLE bot_sessions (
      conversation_id TEXT NOT NULL REFERENCES conversations (id) ON DELETE CASCADE,
      bot_id TEXT NOT NULL,
      vesk_session_file TEXT NOT NULL,
      PRIMARY KEY (conversation_id, bot_id)
    ) STRICT;
    CREATE INDEX bot_sessions_bot ON bot_sessions (bot_id);

    CREATE TABLE sidebar_entries (
      conversation_key TEXT PRIMARY KEY,
      bot_id TEXT,
      chat_group_id TEXT,
      pinned_at TEXT,
      group_id TEXT,
      hidden_at TEXT,
      unread INTEGER NOT NULL DEFAULT 0,
      last_read_at TEXT
    ) STRICT;
    CREATE INDEX sidebar_entries_bot ON sidebar_entries (bot_id) WHERE bot_id IS NOT NULL;
    CREATE INDEX sidebar_entries_group ON sidebar_entries (chat_group_id) WHERE chat_group_id IS NOT NULL;

    CREATE TABLE sidebar_groups (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      position INTEGER NOT NULL,
      collapsed INTEGER NOT NULL DEFAULT 0,
      created_at TEXT NOT NULL
    ) STRICT;
    CREATE INDEX sidebar_groups_position ON sidebar_groups (position, id);
  `,
}
