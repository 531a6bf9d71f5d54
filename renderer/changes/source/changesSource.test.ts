/*
 * Tests the source against a small brain that serves sorted names in pages and notes each watch
 * call and each limit it was asked for. Those notes show how often the folder was really read,
 * which the state of the source alone would not tell.
 */
import { expect, it, vi } from 'vitest'

import type { ChangesStatus } from '#contract/changes/status.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../../common/testPeers.ts'
import { ChangesSource } from './changesSource.ts'

const target = { conversationKey: 'dm:00000000-0000-4000-8000-000000000001' } as const
const root = { id: 'home', name: 'site', path: '/site', role: 'primary' } as const

/**
 * The array is kept, not copied, so a name pushed later appears in the next reading. Names must
 * stay sorted, because the cursor is the last name of a page and the next page takes what compares
 * greater.
 */
function folderOf(names: string[]) {
  const [peer, brain] = connectedPeers(Methods, Events)
  const watched: boolean[] = []
  const limits: number[] = []
  brain.handle('changes.watch', ({ on }) => {
    watched.push(on)
    return { ok: true }
  })
  brain.handle('changes.status', ({ cursor = '', limit = 0 }): ChangesStatus => {
    limits.push(limit)
    const following = names.filter((name) => name > cursor)
    // With 2500 names and a limit of 1000 the pages hold 1000, 1000 and 500; the first two end in
    // a cursor, the last in null.
    const page = following.slice(0, limit)
    return {
      root, roots: [root], git: { state: 'none', reason: 'not_repo' }, author: null, total: names.length, overflow: false, totals: null, statsPending: false,
      files: page.map((path) => ({ path, status: 'modified', added: 1, removed: 0, binary: false, generated: false })),
      nextCursor: page.length < following.length ? (page.at(-1) ?? null) : null,
    }
  })
  return { source: new ChangesSource(peer, target), brain, watched, limits }
}

it('reads a folder once for all that show it, wholly as soon as one needs the files, and again after changes', async () => {
  const names = Array.from({ length: 2500 }, (_, index) => `file${String(index).padStart(4, '0')}`)
  const { source, brain, watched, limits } = folderOf(names)
  const stopCount = source.start(false)
  await vi.waitFor(() => expect(source.getSnapshot().status?.total).toBe(2500))
  expect(limits).toEqual([1])

  const stopList = source.start(true)
  await vi.waitFor(() => expect(source.getSnapshot().files).toHaveLength(2500))
  const [first] = source.getSnapshot().files
  names.push('new')
  for (let times = 0; times < 10; times += 1) brain.emit('changes.changed', { ...target, reason: 'files' })
  await vi.waitFor(() => expect(source.getSnapshot().files).toHaveLength(2501))
  // The same object, not an equal one: rows that didn't change must survive a new reading.
  expect(source.getSnapshot().files[0]).toBe(first)
  // One call for the count, then three whole readings of three pages: for the list, for the first
  // event, and one more for the nine events that came during that reading.
  await vi.waitFor(() => expect(limits).toHaveLength(1 + 3 * 3))

  stopCount()
  expect(watched).toEqual([true])
  stopList()
  await vi.waitFor(() => expect(watched).toEqual([true, false]))
})

it('lists a single file also when only the count was read before', async () => {
  const { source } = folderOf(['a'])
  const stopCount = source.start(false)
  await vi.waitFor(() => expect(source.getSnapshot().status?.total).toBe(1))
  const stopList = source.start(true)
  // The count asks for one file, which here is the whole folder, so its answer already fills the
  // list.
  await vi.waitFor(() => expect(source.getSnapshot()).toMatchObject({ isWhole: true, files: [{ key: 'a' }] }))
  stopList()
  stopCount()
})

it('keeps what was read when reading fails, and ignores other conversations', async () => {
  const { source, brain, limits } = folderOf(['a'])
  const stop = source.start(true)
  await vi.waitFor(() => expect(source.getSnapshot().files).toHaveLength(1))
  brain.emit('changes.changed', { conversationKey: 'dm:00000000-0000-4000-8000-000000000002', reason: 'files' })
  brain.handle('changes.status', () => { throw new Error('gone') })
  brain.emit('changes.changed', { ...target, reason: 'files' })
  await vi.waitFor(() => expect(source.getSnapshot().error).toBe('changes.error.generic'))
  expect(source.getSnapshot().files).toHaveLength(1)
  // The replaced handler notes no limit, so the failed reading leaves this at the one page read
  // before.
  expect(limits).toHaveLength(1)
  stop()
})
