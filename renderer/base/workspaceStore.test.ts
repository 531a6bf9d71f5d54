/*
 * Runs a WorkspaceStore against handlers at the other end of a connected pair of peers. One test
 * follows the identity of snapshots and records through repeated readings, an event and the stop;
 * the other follows how many conversations stay listed once further pages were asked for.
 */
import { expect, test, vi } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { WorkspaceStore } from './workspaceStore.ts'

const time = '2026-03-04T08:15:00.000Z'
const bot = (name: string): Bot => ({
  id: crypto.randomUUID(), name, isMain: false, category: 'chat', avatarShape: 'blob', avatarColor: 'violet', avatarEyes: 'marks',
  systemPrompt: '', modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: time, updatedAt: time,
})

test('only what changed becomes new, and nothing does where all came again as it was', async () => {
  const [page, brain] = connectedPeers(Methods, Events)
  let bots = [bot('Vesk'), bot('Rosa')]
  // Each answer is a fresh copy, so the toBe checks below hold through the store keeping its known
  // records, not through the handler returning the same objects.
  const list = vi.fn(() => structuredClone(bots))
  brain.handle('bots.list', list)
  brain.handle('groups.list', () => [])
  const entry = { conversationKey: `dm:${bots[0]!.id}`, pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null }
  brain.handle('sidebar.list', () => ({ entries: [entry], groups: [] }))
  const readTopics = vi.fn(() => [])
  brain.handle('topics.list', readTopics)
  const store = new WorkspaceStore()
  const stop = store.follow(page)
  await store.refresh()
  const before = store.getSnapshot()
  expect(before.bots).toEqual(bots)
  await store.refresh()
  expect(store.getSnapshot()).toBe(before)
  // No topic came back, which still gives an empty summary. With that stored and no event for the
  // conversation, the second reading doesn't ask again.
  expect(readTopics).toHaveBeenCalledOnce()

  bots = [bots[0]!, { ...bots[1]!, name: 'Rosalie' }]
  brain.emit('bots.changed', { botId: bots[1]!.id, reason: 'updated' })
  // The event sets a timer instead of reading at once, so the new name has to be waited for.
  await expect.poll(() => store.getSnapshot().bots[1]?.name).toBe('Rosalie')
  expect(store.getSnapshot().bots[0]).toBe(before.bots[0])

  stop()
  const asked = list.mock.calls.length
  await store.refresh()
  expect(list).toHaveBeenCalledTimes(asked)
})

test('conversations that the person asked for stay when others change', async () => {
  const [page, brain] = connectedPeers(Methods, Events)
  const entries = Array.from({ length: 230 }, () => (
    { conversationKey: `dm:${crypto.randomUUID()}`, pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null }))
  brain.handle('bots.list', () => [])
  brain.handle('groups.list', () => [])
  brain.handle('sidebar.list', ({ before, limit }) => {
    // Without a cursor nothing matches, and -1 + 1 starts at the first entry; with one, the page
    // starts right after it.
    const start = entries.findIndex(({ conversationKey }) => conversationKey === `dm:${before}`) + 1
    return { entries: entries.slice(start, start + limit!), groups: [] }
  })
  const store = new WorkspaceStore()
  const stop = store.follow(page)
  const shown = () => [store.getSnapshot().entries.length, store.getSnapshot().hasMore]
  await store.refresh()
  expect(shown()).toEqual([50, true])
  // The wanted count goes 100, 150, 200, 250. The last finds 230, fewer than wanted, so hasMore
  // turns false, and the refresh below still wants 250.
  for (let pages = 0; pages < 4; pages += 1) await store.more()
  expect(shown()).toEqual([230, false])
  await store.refresh()
  expect(shown()).toEqual([230, false])
  stop()
})
