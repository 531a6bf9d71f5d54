/*
 * Runs the file-change and project-notes repositories against a fresh store for each test, under a
 * clock that moves only when told to. Most tests write changes through one helper that steps the
 * clock a second first, then compare what a query derives from the rows: net changes, last writes,
 * latest run or expired runs. The order of the calls is therefore the order in time, and expected
 * results depend on it.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore } from '../testStore.ts'
import { type NewFileChange, RUN_FILE_CHANGE_LIMIT } from './runFileChangesRepo.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
  // Only `Date` is replaced, so real timers still run; the returned function restores the real
  // clock after each test.
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => void vi.useRealTimers()
})

const later = (): void => void vi.advanceTimersByTime(1000)
const ref = (letter: string): string => letter.repeat(64)

/** Records a change a second after the one before, and tells whether it was recorded. */
function record(runId: string, path: string, fields: Partial<NewFileChange> = {}): boolean {
  // Without this step, changes would share a `created_at`, and queries that sort by time or
  // compare it with a cutoff would have ties.
  later()
  // The run's id doubles as the Bot's, which is why the expiry test expects the same id in both
  // fields.
  const change = { runId, botId: runId, root: '/r', path, kind: 'modify', beforeRef: ref('a'), afterRef: ref('b') } as const
  return store.runFileChanges.record({ ...change, ...fields })
}

test('several changes of a file count as one', () => {
  const none = null
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(ref) as [string, string, string, string]
  const added = { kind: 'add', beforeRef: none, afterRef: a } as const
  const changed = { kind: 'modify', beforeRef: b, afterRef: c } as const
  const deleted = { kind: 'delete', beforeRef: c, afterRef: none } as const
  const seen = { kind: 'command', beforeRef: none, afterRef: d } as const
  // Each case folds from left to right. In the fifth, modify b→c then delete gives delete b→null,
  // adding a turns that into modify b→a, and the last delete ends at delete b→null.
  const cases = [
    [[added, changed], { kind: 'add', beforeRef: none, afterRef: c }],
    [[added, changed, deleted], { kind: 'add', beforeRef: none, afterRef: none }],
    [[changed, deleted], { kind: 'delete', beforeRef: b, afterRef: none }],
    [[deleted, added], { kind: 'modify', beforeRef: c, afterRef: a }],
    [[changed, deleted, added, deleted], { kind: 'delete', beforeRef: b, afterRef: none }],
    [[seen, changed], changed],
    [[changed, seen], changed],
    [[seen, seen], seen],
  ] as const
  for (const [changes, net] of cases) {
    const runId = crypto.randomUUID()
    for (const change of changes) record(runId, '/r/x', change)
    // Matching against a one-element array also demands that the path yields exactly one summary
    // entry.
    expect(store.runFileChanges.summarize(runId), changes.map(({ kind }) => kind).join()).toMatchObject([net])
  }
})

test('a summary lists paths in their order, and no identity for a root that changed meanwhile', () => {
  const runId = crypto.randomUUID()
  const root = { rootDevice: '1', rootInode: '2' }
  record(runId, '/r/b', { ...root, beforeMode: 0o644 })
  record(runId, '/r/B', root)
  // Another inode clears the root's identity, and the next change can't bring it back, since its
  // '1' and '2' are compared with null. That change also has no `afterMode`, so 0o755 gives way to
  // null.
  record(runId, '/r/b', { ...root, rootInode: '3', afterMode: 0o755 })
  record(runId, '/r/b', root)
  expect(store.runFileChanges.summarize(runId)).toMatchObject([
    { path: '/r/B', ...root },
    { path: '/r/b', rootDevice: null, rootInode: null, beforeMode: 0o644, afterMode: null },
  ])
})

test('a run has a limit of its own, and nothing malformed is recorded', () => {
  const [runId, other] = [crypto.randomUUID(), crypto.randomUUID()]
  store.database.transaction(() => {
    for (let index = 0; index < RUN_FILE_CHANGE_LIMIT; index++) record(runId, `/r/${index}`)
  })
  expect(record(runId, '/r/more')).toBe(false)
  expect(store.runFileChanges.paths(runId).size).toBe(RUN_FILE_CHANGE_LIMIT)
  expect(record(other, '/r/more')).toBe(true)
  // The schema parses before the insert, so a rejected change leaves no row; 0o1000 is one above
  // the highest mode, 0o777.
  for (const wrong of [{ path: '' }, { beforeRef: 'A'.repeat(64) }, { afterMode: 0o1000 }]) expect(() => record(other, '/r/x', wrong)).toThrow()
  expect(store.runFileChanges.paths(other)).toEqual(new Set(['/r/more']))
})

test('the last writes of runs leave out what a file tool deleted', () => {
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  record(first, '/r/written')
  record(first, '/r/deleted', { kind: 'delete', afterRef: null })
  record(first, '/r/seen', { kind: 'command', afterRef: null })
  record(second, '/r/written')
  // The clock has stood still since the last record, so this equals the time of the second run's
  // write, which wins over the first run's for the same path.
  const at = new Date().toISOString()
  const writes = store.runFileChanges.lastWrites([first, second])
  expect(writes[0]).toEqual({ root: '/r', path: '/r/written', at })
  expect(writes.map(({ path }) => path)).toEqual(['/r/written', '/r/seen'])
  // Only the first 50 ids are looked at, so the 51st, the one run with changes, is cut off.
  expect(store.runFileChanges.lastWrites([...Array.from({ length: 50 }, () => crypto.randomUUID()), first])).toEqual([])
})

test('the latest run is that of the newest change in the topic, the group or the Bot\'s own topics', () => {
  const bot = createBot(store)
  const group = createGroup(store, [bot])
  const [topic, other] = [0, 1].map(() => store.topics.create({ botId: bot.id }).id) as [string, string]
  const run = (conversationId: string, groupId: string | null = null): string => createRun(store, { botId: bot.id, conversationId, groupId }).id
  const [first, second, elsewhere, ofGroup] = [run(topic), run(topic), run(other), run(group.topicId, group.groupId)]
  // The second run changes its file before the first, so the expected answer follows the time of
  // change and not of creation.
  for (const id of [second, first, elsewhere, ofGroup]) record(id, '/r/x', { botId: bot.id })
  // A run without changes has no `files_changed_at` and is passed over, however new it is.
  run(topic)

  const latest = (target: { groupId?: string; conversationId?: string }) => store.runFileChanges.latestRun({ ...target, botId: bot.id })
  expect(latest({ conversationId: topic })).toBe(first)
  expect(latest({})).toBe(elsewhere)
  expect(latest({ groupId: group.groupId, conversationId: topic })).toBe(ofGroup)
  // Without a group id, only runs outside groups count, even when the topic given is the group's
  // own.
  expect(latest({ conversationId: group.topicId })).toBeUndefined()
})

test('a run expires as a whole once its newest change is old', () => {
  const [old, going] = [crypto.randomUUID(), crypto.randomUUID()]
  record(old, '/r/a')
  record(going, '/r/a')
  record(old, '/r/b')
  // A run survives if any change is at or after the cutoff, so the cutoff must be later than the
  // old run's last change.
  later()
  const cutoff = new Date().toISOString()
  record(going, '/r/b')
  expect(store.runFileChanges.expire(cutoff)).toEqual([{ runId: old, botId: old }])
  expect(store.runFileChanges.botOf(old)).toBeUndefined()
  expect(store.runFileChanges.paths(going).size).toBe(2)
  expect(store.runFileChanges.expire(cutoff)).toEqual([])
})

test('notes have changed when they differ from those seen last', () => {
  const observe = (letter: string): boolean => store.projectNotes.observe(ref('0'), ref(letter))
  // The first sighting has nothing to differ from and gives false; the final 'a' gives true
  // because only the latest digest is kept.
  expect(['a', 'a', 'b', 'b', 'a'].map(observe)).toEqual([false, false, true, false, true])
  expect(() => store.projectNotes.observe(ref('0'), 'b')).toThrow()
})
