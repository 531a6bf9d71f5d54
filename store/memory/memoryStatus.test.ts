/*
 * Tests two readers of the maintenance tables: the status of an owner's memories and the usage
 * summed over a period. Rows are written straight into a new store for each test, with times
 * counted back from the present. What decides the results is on which side of a limit those times
 * fall.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createTestStore, insertRow } from '../testStore.ts'
import { memoryMaintenanceUsage } from './maintenanceUsage.ts'
import { memoryStatus } from './memoryStatus.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

/**
 * ISO strings in UTC sort as text in order of time, which the SQL comparisons rely on.
 */
const ago = (days: number): string => new Date(Date.now() - days * 86_400_000).toISOString()
const owner = { scope: 'bot', ownerId: 'b' } as const

/**
 * Without `used` there is no metrics row at all, while an empty object makes one whose dates are
 * NULL. Neither counts as measured.
 */
function remember(archivedAt: string | null = null, used?: { measured_since?: string; last_used_at?: string }): string {
  const times = { created_at: ago(100), updated_at: ago(100), archived_at: archivedAt }
  const id = insertRow(store, 'scoped_memories', { scope: 'bot', owner_id: 'b', bot_id: 'b', text: 'x', ...times })
  if (used) store.database.run('INSERT INTO memory_recall_metrics (memory_id, measured_since, last_used_at) VALUES (?, ?, ?)', id, used.measured_since ?? null, used.last_used_at ?? null)
  return id
}
const logArchived = (memoryId: string, at: string, reasonCode = 'memory_archived'): void =>
  void insertRow(store, 'audit_log', { at, bot_id: 'b', kind: 'memory.changed', detail: JSON.stringify({ memoryId, reasonCode }) })

test('memories are counted by owner, and only those that were measured can be unused', () => {
  expect(memoryStatus(store.database, owner)).toEqual({ activeCount: 0, archivedCount: 0, unusedCount: 0, needsOrganization: false })
  remember()
  remember(null, {})
  // Never used, so the start of measuring counts instead: 91 days is past the limit of 90.
  remember(null, { measured_since: ago(91) })
  remember(null, { measured_since: ago(91), last_used_at: ago(1) })
  // Archived, yet counted as unused: the last use was 92 days ago, and that count doesn't ask
  // about archiving. With the one never used this makes 2.
  remember(ago(1), { measured_since: ago(95), last_used_at: ago(92) })
  expect(memoryStatus(store.database, owner)).toEqual({ activeCount: 4, archivedCount: 1, unusedCount: 2, needsOrganization: false })
  expect(memoryStatus(store.database, { scope: 'user', ownerId: 'user' }).activeCount).toBe(0)
})

test('only what the system archived, and has not been taken back since, asks for a look', () => {
  const needsOrganization = () => memoryStatus(store.database, owner).needsOrganization
  const memory = remember(ago(2))
  // None of these three entries may count: the first is older than the archiving, the second has
  // another reason, and the third belongs to a memory that isn't archived.
  logArchived(memory, ago(3))
  logArchived(memory, ago(1), 'memory_changed')
  logArchived(remember(), ago(1))
  expect(needsOrganization()).toBe(false)
  // This time is computed after the one in `archived_at`, so it is equal or later, and equal is
  // enough.
  logArchived(memory, ago(2))
  expect(needsOrganization()).toBe(true)
})

test('all work on memories since a time adds up, and a negative cost is none', () => {
  const extraction = { bot_id: 'b', conversation_id: 'c', status: 'done' }
  insertRow(store, 'memory_extractions', { ...extraction, created_at: ago(1), tokens: 1, cost_usd: 0.25 })
  // Created within the two days but started before them, so its 10 tokens and its cost of 9 stay
  // out: the start decides.
  insertRow(store, 'memory_extractions', { ...extraction, created_at: ago(1), started_at: ago(3), tokens: 10, cost_usd: 9 })
  insertRow(store, 'memory_organizations', { status: 'done', created_at: ago(3), started_at: ago(1), tokens: 100, cost_usd: -1 })
  insertRow(store, 'memory_dream_runs', { day: '1', status: 'done', started_at: ago(1), tokens: 1000, cost_usd: 0.5 })
  // The tokens are 1 + 100 + 1000. The cost is 0.25 + 0 + 0.5, as the -1 counts as nothing while
  // its tokens still do.
  expect(memoryMaintenanceUsage(store.database, ago(2))).toEqual({ tokens: 1101, costUsd: 0.75 })
  expect(memoryMaintenanceUsage(store.database, ago(0))).toEqual({ tokens: 0, costUsd: 0 })
})
