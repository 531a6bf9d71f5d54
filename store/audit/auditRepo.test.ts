/*
 * Checks how audit entries are listed, counted and pruned, with a new store for each test. Entries
 * go in through `append` with times counted back from now, or as raw rows where an unreadable
 * entry or another table is needed. Lists are compared by id, so their order is tested too.
 */
import { randomUUID } from 'node:crypto'

import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore, insertRow } from '../testStore.ts'
import type { NewAuditEntry } from './auditRepo.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

const botId = randomUUID()
/**
 * A negative number gives a time to come: `ago(-1)` is tomorrow.
 */
const ago = (days: number): string => new Date(Date.now() - days * 86_400_000).toISOString()
const log = (entry: Partial<NewAuditEntry> = {}): string => store.audit.append({ botId, kind: 'file.read', ...entry }).id
const ids = (query?: Parameters<Store['audit']['list']>[0]): string[] => store.audit.list(query).map(({ id }) => id)

test('entries come newest first, page by page, and as the filters ask', () => {
  const at = ago(1)
  // Ids are random, so entries of the same time are expected by id, highest first, and not in the
  // order they were logged.
  const equal = [log({ at }), log({ at }), log({ at })].sort().reverse()
  const other = log({ botId: randomUUID(), kind: 'file.written', at: ago(0) })
  expect(ids()).toEqual([other, ...equal])
  expect(ids({ limit: 2 })).toEqual([other, equal[0]])
  // A cursor among entries of equal time must neither skip nor repeat one.
  expect(ids({ limit: 2, before: equal[0] })).toEqual(equal.slice(1))
  expect(ids({ before: equal[2] })).toEqual([])
  expect(ids({ botId })).toEqual(equal)
  expect([ids({ kind: 'file.written' }), ids({ botId, kind: 'file.written' })]).toEqual([[other], []])
})

test('an entry that cannot be read leaves no gap at the end of a page', () => {
  const oldest = log({ at: ago(3) })
  // The first page of two holds the newest entry and this row. Only one can be read, so `list`
  // goes on from this row's id and finds the oldest.
  insertRow(store, 'audit_log', { at: ago(2), bot_id: botId, kind: 'file.read', detail: '{"content":"secret"}' })
  const newest = log({ at: ago(1) })
  expect(ids({ limit: 2 })).toEqual([newest, oldest])
  expect(() => log({ detail: { command: 1 } as never })).toThrow()
})

test('a group sees what happened in its runs and what names it', () => {
  const bot = createBot(store)
  const { groupId, topicId } = createGroup(store, [bot])
  const runId = createRun(store, { botId: bot.id, conversationId: topicId, groupId }).id
  // The first gets its group through the run, the second through its detail; the one logged next
  // has neither and must stay out.
  const entries = [log({ at: ago(1), runId }), log({ at: ago(2), detail: { groupId } })]
  log()
  expect(ids({ groupId })).toEqual(entries)
  expect(ids({ groupId, kind: 'file.read' })).toEqual(entries)
  expect(store.audit.counts({ groupId })).toMatchObject([{ kind: 'file.read', count: 2 }])
})

test('counts tell apart what the filters do, from the very moment on', () => {
  const from = ago(3)
  const justBefore = new Date(Date.parse(from) - 1).toISOString()
  log({ at: ago(9) })
  log({ at: justBefore })
  log({ at: from })
  log({ at: ago(1) })
  log({ at: ago(1), detail: { category: 'memory' } })
  // Both of these count as internal, this one by its detail and the next by its summary.
  log({ kind: 'connector.changed', detail: { internal: true } })
  log({ kind: 'connector.changed', summary: 'Connector catalog published' })
  log({ botId: randomUUID() })
  const bucket = { source: 'audit', category: null, internal: false }
  // The two plain `file.read` entries are the one exactly at `from` and yesterday's; the one a
  // millisecond earlier is left out.
  expect(store.audit.counts({ botId, from })).toEqual([
    { ...bucket, kind: 'connector.changed', internal: true, count: 2 },
    { ...bucket, kind: 'file.read', count: 2 },
    { ...bucket, kind: 'file.read', category: 'memory', count: 1 },
  ])
  // Without `from` the entries at nine days and just before it count as well, which makes four.
  expect(store.audit.counts({ botId })[1]?.count).toBe(4)
  expect(store.audit.counts({ from: ago(-1) })).toEqual([])
})

test('background commands count by the time that places them in their list', () => {
  const command = { bot_id: botId, run_id: 'r', tool_call_id: 't', command: 'serve', log_path: 'l', started_at: ago(5) }
  insertRow(store, 'background_commands', command)
  // Both started five days ago, but this one ended yesterday, so it alone falls within the last
  // two days.
  insertRow(store, 'background_commands', { ...command, status: 'exited', ended_at: ago(1) })
  const count = { source: 'background', kind: null, category: null, internal: false }
  expect(store.audit.counts({ from: ago(2) })).toEqual([{ ...count, count: 1 }])
  expect(store.audit.counts({ botId })).toEqual([{ ...count, count: 2 }])
})

test('entries are kept for 90 days, and their counts go with them', () => {
  const kept = log({ at: ago(89) })
  store.database.transaction(() => Array.from({ length: 130 }, () => log({ at: ago(91) })))
  // A call deletes at most 128 entries, so 130 take two. The third finds none, but clears the
  // day's sum that has come down to zero.
  expect([store.audit.prune(), store.audit.prune(), store.audit.prune()]).toEqual([128, 2, 0])
  expect([ids(), store.audit.counts().map(({ count }) => count)]).toEqual([[kept], [1]])
  expect(store.database.all('SELECT count FROM audit_log_days')).toEqual([{ count: 1 }])
})
