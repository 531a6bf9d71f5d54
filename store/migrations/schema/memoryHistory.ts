/*
 * Adds a history of memory texts and a change counter per owner, both kept up by triggers on
 * scoped_memories, so code that writes memories needn't record anything itself. Existing memories
 * are copied in as version 1 before the triggers take over.
 */
import type { Migration } from '../migration.ts'

/**
 * The copy is required: on a memory without revisions max(version) + 1 is null, and the NOT NULL
 * version would make its update fail. Two edits of a copied memory give versions 2 and 3. Naming
 * why or how in an UPDATE also adds a version, though only text, category and archived_at are
 * stored. Deleting a memory cascades to its revisions but still raises the owner's counter.
 */
export const memoryHistory: Migration = {
  number: 1100,
  name: 'memory history',
  digest: '380c54814dad38a8',
  sql: `
    CREATE TABLE memory_revisions (
      memory_id TEXT NOT NULL REFERENCES scoped_memories (id) ON DELETE CASCADE,
      version INTEGER NOT NULL,
      text TEXT NOT NULL,
      category TEXT,
      archived_at TEXT,
      changed_at TEXT NOT NULL,
      baseline INTEGER NOT NULL,
      PRIMARY KEY (memory_id, version)
    ) STRICT, WITHOUT ROWID;

    -- Counts an owner's changes, so that a page notices those that it hasn't seen.
    CREATE TABLE memory_owner_revisions (
      scope TEXT NOT NULL,
      owner_id TEXT NOT NULL,
      revision INTEGER NOT NULL,
      PRIMARY KEY (scope, owner_id)
    ) STRICT, WITHOUT ROWID;

    -- The folders of which something is remembered.
    CREATE TABLE memory_projects (
      id TEXT PRIMARY KEY,
      path TEXT NOT NULL UNIQUE,
      created_at TEXT NOT NULL
    ) STRICT;

    CREATE INDEX memory_extractions_waiting ON memory_extractions (created_at) WHERE status = 'waiting';

    INSERT INTO memory_revisions SELECT id, 1, text, category, archived_at, updated_at, 1 FROM scoped_memories;

    CREATE TRIGGER scoped_memories_added AFTER INSERT ON scoped_memories BEGIN
      INSERT INTO memory_revisions
        VALUES (new.id, 1, new.text, new.category, new.archived_at, strftime('%Y-%m-%dT%H:%M:%fZ'), new.updated_at <> new.created_at);
      INSERT INTO memory_owner_revisions VALUES (new.scope, new.owner_id, 1)
        ON CONFLICT (scope, owner_id) DO UPDATE SET revision = revision + 1;
    END;
    CREATE TRIGGER scoped_memories_changed AFTER UPDATE OF text, category, why, how, archived_at ON scoped_memories BEGIN
      INSERT INTO memory_revisions
        SELECT new.id, max(version) + 1, new.text, new.category, new.archived_at, strftime('%Y-%m-%dT%H:%M:%fZ'), 0
        FROM memory_revisions WHERE memory_id = new.id;
      INSERT INTO memory_owner_revisions VALUES (new.scope, new.owner_id, 1)
        ON CONFLICT (scope, owner_id) DO UPDATE SET revision = revision + 1;
    END;
    CREATE TRIGGER scoped_memories_removed AFTER DELETE ON scoped_memories BEGIN
      INSERT INTO memory_owner_revisions VALUES (old.scope, old.owner_id, 1)
        ON CONFLICT (scope, owner_id) DO UPDATE SET revision = revision + 1;
    END;
  `,
}
