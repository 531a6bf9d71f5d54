/*
 * Runs AuditPager against entries in memory. One test merges several kinds and survives a read
 * that fails; the other meets the limit on reads for one call.
 */
import { expect, test } from 'vitest'

import type { AuditEntry } from '#contract/audit/entry.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { AuditQuery } from '#contract/audit/methods.ts'

import { AuditPager } from './auditPager.ts'

/**
 * The index sets both the time and the id, so both rise together: 100 stands for 00:01:40.
 */
const entry = (index: number, kind: AuditKind, detail = {}): AuditEntry => ({
  id: `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`, at: new Date(Date.UTC(2026, 0, 1, 0, 0, index)).toISOString(), botId: '', kind, detail, summary: '', runId: null,
})

/** The brain's side: a page of what is stored. */
function reader(stored: readonly AuditEntry[]) {
  const newest = stored.toReversed()
  return async ({ kind, before, limit = 50 }: AuditQuery): Promise<AuditEntry[]> => {
    const all = newest.filter((each) => !kind || each.kind === kind)
    // Without a cursor findIndex gives -1, and adding 1 starts at the newest; with one, the page
    // starts just after it.
    return all.slice(all.findIndex(({ id }) => id === before) + 1).slice(0, limit)
  }
}
const idsOf = (entries: readonly AuditEntry[]): number[] => entries.map(({ id }) => Number(id.slice(-12)))

test('entries of several kinds come in one order, each once, down to the oldest time asked for', async () => {
  const kinds = ['phone.data_read', 'remote.request', 'file.read'] as const
  const stored = Array.from({ length: 900 }, (_, index) => entry(index, kinds[index % 3] ?? 'file.read'))
  const read = reader(stored)
  let failures = 1
  // Refuses the first query that has a cursor, which means a follow-up page; the loop below then
  // calls next again, and nothing may be lost or doubled.
  const pager = new AuditPager((query) => (query.before && failures-- > 0 ? Promise.reject(new Error('away')) : read(query)), { type: 'phone', showsInternal: false, from: stored[100]?.at })
  const all: AuditEntry[] = []
  while (pager.more) all.push(...(await pager.next().catch(() => [])))
  expect(idsOf(all)).toEqual(idsOf(stored.filter(({ kind }, index) => kind !== 'file.read' && index >= 100).reverse()))
  // Makes sure that the refusal really happened.
  expect(failures).toBeLessThan(1)
})

test('a long search for something rare stops and can go on', async () => {
  const stored = Array.from({ length: 1500 }, (_, index) => entry(index, 'exec.finished', { internal: index > 0 }))
  const pager = new AuditPager(reader(stored), { type: 'run', showsInternal: false })
  // Five pages of 200 cover 1000 internal entries, so the call ends with nothing. The next call
  // needs 200, 200 and 100 more, and the short page ends the stream.
  expect(await pager.next()).toEqual([])
  expect(pager.more).toBe(true)
  expect(idsOf(await pager.next())).toEqual([0])
  expect(pager.more).toBe(false)
})
