/*
 * Stores memories by scope and owner, together with the proposals, extraction and organization
 * runs, and dream runs that work on them. Source facts get rising numbers, and a watermark per
 * scope and owner holds the number reached, so the facts still to be handled are those with a
 * higher seq. Recall metrics are the only rows here that go with their memory by cascade;
 * proposals, facts and scope moves refer to memories or proposals by plain ids and outlast them. A
 * scope move therefore carries its own JSON copies of the source and the target instead of relying
 * on the rows.
 */
import type { Migration } from '../migration.ts'

/**
 * AUTOINCREMENT matters when the newest fact is deleted: if 12 was the highest, a plain INTEGER
 * PRIMARY KEY would hand out 12 again and a watermark at 12 would hide the new fact, while here it
 * gets 13. A second fact for the same extraction and proposal is refused. The CHECK on scope
 * covers only scoped_memories, so proposals and facts accept other values. A query gains from the
 * two started indexes only if it uses the same coalesce(started_at, created_at), which places a
 * run that hasn't started at its creation time. The index on day isn't unique, so a day can hold
 * several dream runs.
 */
export const memory: Migration = {
  number: 70,
  name: 'memory',
  digest: 'd1b53a90a13a754c',
  sql: `
    CREATE TABLE scoped_memories (
      id TEXT PRIMARY KEY,
      scope TEXT NOT NULL CHECK (scope IN ('user', 'bot', 'group', 'project')),
      owner_id TEXT NOT NULL,
      bot_id TEXT NOT NULL,
      text TEXT NOT NULL,
      category TEXT,
      kind TEXT,
      why TEXT,
      how TEXT,
      source_message_id TEXT,
      sources_json TEXT NOT NULL DEFAULT '[]',
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      confirmed_at TEXT,
      expires_at TEXT,
      archived_at TEXT
    ) STRICT;
    CREATE INDEX scoped_memories_owner ON scoped_memories (scope, owner_id, created_at, id);
    CREATE INDEX scoped_memories_source ON scoped_memories (source_message_id) WHERE source_message_id IS NOT NULL;

    CREATE TABLE memory_recall_metrics (
      memory_id TEXT PRIMARY KEY REFERENCES scoped_memories (id) ON DELETE CASCADE,
      injected_count INTEGER NOT NULL DEFAULT 0,
      used_count INTEGER NOT NULL DEFAULT 0,
      measured_since TEXT,
      last_used_at TEXT
    ) STRICT;

    CREATE TABLE scoped_memory_proposals (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      scope TEXT NOT NULL,
      owner_id TEXT NOT NULL,
      text TEXT NOT NULL,
      category TEXT,
      why TEXT,
      how TEXT,
      message_id TEXT,
      action TEXT NOT NULL DEFAULT 'add',
      memory_id TEXT,
      resolved_memory_id TEXT,
      status TEXT NOT NULL DEFAULT 'pending',
      scope_move_target_before_json TEXT,
      created_at TEXT NOT NULL,
      expires_at TEXT
    ) STRICT;
    CREATE INDEX scoped_memory_proposals_owner ON scoped_memory_proposals (scope, owner_id, status, created_at, id);
    CREATE INDEX scoped_memory_proposals_message ON scoped_memory_proposals (message_id) WHERE message_id IS NOT NULL;

    CREATE TABLE memory_extractions (
      id TEXT PRIMARY KEY,
      bot_id TEXT NOT NULL,
      conversation_id TEXT NOT NULL,
      group_id TEXT,
      coverage_message_id TEXT,
      status TEXT NOT NULL,
      reason TEXT,
      tokens INTEGER NOT NULL DEFAULT 0,
      cost_usd REAL,
      created_at TEXT NOT NULL,
      started_at TEXT,
      finished_at TEXT
    ) STRICT;
    CREATE INDEX memory_extractions_started ON memory_extractions (coalesce(started_at, created_at));
    CREATE INDEX memory_extractions_topic ON memory_extractions (conversation_id, bot_id, created_at);

    CREATE TABLE memory_organizations (
      id TEXT PRIMARY KEY,
      scope TEXT,
      owner_id TEXT,
      status TEXT NOT NULL,
      reason TEXT,
      tokens INTEGER NOT NULL DEFAULT 0,
      cost_usd REAL,
      created_at TEXT NOT NULL,
      started_at TEXT,
      finished_at TEXT
    ) STRICT;
    CREATE INDEX memory_organizations_started ON memory_organizations (coalesce(started_at, created_at));

    CREATE TABLE memory_dream_runs (
      id TEXT PRIMARY KEY,
      day TEXT NOT NULL,
      started_at TEXT NOT NULL,
      finished_at TEXT,
      status TEXT NOT NULL,
      cursor TEXT,
      merged INTEGER NOT NULL DEFAULT 0,
      retired INTEGER NOT NULL DEFAULT 0,
      proposed INTEGER NOT NULL DEFAULT 0,
      tokens INTEGER NOT NULL DEFAULT 0,
      cost_usd REAL,
      undo_json TEXT NOT NULL DEFAULT '[]',
      undone INTEGER NOT NULL DEFAULT 0,
      model_fallback TEXT,
      failure_reason TEXT,
      budget_update TEXT
    ) STRICT;
    CREATE INDEX memory_dream_runs_day ON memory_dream_runs (day);
    CREATE INDEX memory_dream_runs_started ON memory_dream_runs (started_at);

    -- Watermarks compare against the numbers, so none is ever given twice.
    CREATE TABLE memory_dream_source_facts (
      seq INTEGER PRIMARY KEY AUTOINCREMENT,
      extraction_id TEXT NOT NULL,
      proposal_id TEXT NOT NULL,
      scope TEXT NOT NULL,
      owner_id TEXT NOT NULL,
      extracted_at TEXT NOT NULL,
      UNIQUE (extraction_id, proposal_id)
    ) STRICT;
    CREATE INDEX memory_dream_source_facts_owner ON memory_dream_source_facts (scope, owner_id, seq);
    CREATE INDEX memory_dream_source_facts_age ON memory_dream_source_facts (extracted_at);

    CREATE TABLE memory_dream_source_watermarks (
      scope TEXT NOT NULL,
      owner_id TEXT NOT NULL,
      through_seq INTEGER NOT NULL,
      updated_at TEXT NOT NULL,
      PRIMARY KEY (scope, owner_id)
    ) STRICT;

    CREATE TABLE memory_scope_moves (
      removal_id TEXT PRIMARY KEY,
      source_id TEXT NOT NULL,
      target_bot_id TEXT NOT NULL,
      target_proposal_id TEXT,
      target_memory_id TEXT,
      source_json TEXT NOT NULL,
      copy_json TEXT NOT NULL,
      target_before_json TEXT
    ) STRICT;
    CREATE INDEX memory_scope_moves_target ON memory_scope_moves (target_proposal_id) WHERE target_proposal_id IS NOT NULL;
  `,
}
