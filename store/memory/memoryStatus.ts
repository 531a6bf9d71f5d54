import type { MemoryOwnerStatus } from '#contract/memory/maintenance.ts'
import type { MemoryOwner } from '#contract/memory/memory.ts'

import type { Database } from '../base/database.ts'

const unusedMs = 90 * 86_400_000

/** How many memories an owner has, and whether some were archived without the person, who may want to look. */
export function memoryStatus(database: Database, { scope, ownerId }: MemoryOwner): MemoryOwnerStatus {
  const counts = database.get<Omit<MemoryOwnerStatus, 'needsOrganization'>>(
    `SELECT count(*) FILTER (WHERE archived_at IS NULL) AS activeCount, count(archived_at) AS archivedCount,
      count(*) FILTER (WHERE measured_since IS NOT NULL AND coalesce(last_used_at, measured_since) < ?) AS unusedCount
    FROM scoped_memories LEFT JOIN memory_recall_metrics ON memory_id = id WHERE scope = ? AND owner_id = ?`,
    new Date(Date.now() - unusedMs).toISOString(),
    scope,
    ownerId,
  )
  // The plus strips the column of its type, with which it couldn't be looked up in an index of JSON values.
  const archivedBySystem = database.get(
    `SELECT 1 FROM scoped_memories AS memory CROSS JOIN audit_log AS entry
      ON entry.kind = 'memory.changed' AND json_extract(entry.detail, '$.memoryId') = +memory.id
    WHERE scope = ? AND owner_id = ? AND entry.at >= archived_at AND entry.detail ->> '$.reasonCode' = 'memory_archived' LIMIT 1`,
    scope,
    ownerId,
  )
  return {
    activeCount: 0,
    archivedCount: 0,
    unusedCount: 0,
    ...counts,
    needsOrganization: archivedBySystem !== undefined,
  }
}
