/*
 * Checks that `InboxList` keeps what is shown in its place while the brain's list changes beneath
 * it. `open` serves an exchangeable array over linked peers, starts the list and waits for a first
 * reading; `change` swaps the array, announces it and lets the list read again. Timers are faked
 * because the list waits a moment after an announcement before it reads.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { Events } from '#contract/events.ts'
import { inboxCursor } from '#contract/inbox/cursor.ts'
import type { InboxItem } from '#contract/inbox/item.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { InboxList } from './inboxList.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const id = crypto.randomUUID()

function asks(minute: number): Extract<InboxItem, { kind: 'approval' }> {
  // Minutes count from 8:00 UTC, and `Date.UTC` carries what exceeds 59 into the hours: 1000 gives
  // 00:40 on the next day. A higher number is newer and stands further up.
  const at = new Date(Date.UTC(2026, 2, 4, 8, minute)).toISOString()
  const approvalId = crypto.randomUUID()
  return {
    kind: 'approval', cursor: inboxCursor(at, 'approval', approvalId), conversationId: id, conversationKind: 'dm',
    approval: {
      id: approvalId, botId: id, runId: id, messageId: id, toolCallId: 'call', category: 'run_command', risk: 'normal', title: 'Run a command', facts: [],
      canRemember: false, isolation: { available: true }, status: 'pending', remembered: false, expiresAt: at, createdAt: at, resolvedAt: null,
    },
  }
}

async function open(waiting: InboxItem[]) {
  const [page, brain] = connectedPeers(Methods, Events)
  // Kept in an object so that the handlers see the array that `change` puts in later.
  const inbox = { waiting }
  brain.handle('inbox.counts', () => ({ approval: inbox.waiting.length, memory: 0, provider: 0 }))
  brain.handle('inbox.list', ({ before, limit = 50 }) => {
    const from = before === undefined ? 0 : inbox.waiting.findIndex(({ cursor }) => cursor === before) + 1
    return inbox.waiting.slice(from, from + limit)
  })
  const list = new InboxList(page)
  list.start()
  // `start` begins a reading but returns no promise for it. This call joins that reading, which
  // gives the test something to await, and brings on one more afterwards.
  await list.refresh()
  const change = async (next: InboxItem[]): Promise<void> => {
    inbox.waiting = next
    brain.emit('inbox.changed', {})
    // Longer than the 250 ms for which the list gathers announcements; the async form also lets
    // the promises of the reading settle.
    await vi.advanceTimersByTimeAsync(1000)
  }
  return { brain, list, change, shown: () => list.getSnapshot().items.map(({ item, isOver }) => [item.cursor, isOver]) }
}

test('nothing that is shown moves: what ended stays, and what is new waits to be asked for', async () => {
  const [old, answered, fresh] = [asks(1), asks(2), asks(3)]
  const { brain, list, change, shown } = await open([answered, old])
  // Only the event tells how the approval ended. The reading that follows merely lacks it, which
  // would mark it as over with its status still 'pending'.
  brain.emit('approval.resolved', { id: answered.approval.id, status: 'denied', remembered: false })
  await change([fresh, old])
  expect(shown()).toEqual([[answered.cursor, true], [old.cursor, false]])
  // The count is 2, the length of the served array, though three items are known by now.
  expect(list.getSnapshot()).toMatchObject({ items: [{ item: { approval: { status: 'denied' } } }, {}], news: [{ cursor: fresh.cursor }], counts: { approval: 2 } })
  list.showNews()
  expect(shown()).toEqual([[fresh.cursor, false], [answered.cursor, true], [old.cursor, false]])
  // One item is fewer than the 50 asked for, so the answer is the whole list, and `old`, missing
  // from it, is over.
  await change([fresh])
  expect(shown()).toEqual([[fresh.cursor, false], [answered.cursor, true], [old.cursor, true]])
})

test('whoever has read far into the list stays there when something changes', async () => {
  const waiting = Array.from({ length: 120 }, (_, index) => asks(1000 - index))
  const { list, change, shown } = await open(waiting)
  expect(list.getSnapshot().more).toBe(true)
  await list.loadMore()
  await change(waiting.filter((_, index) => index !== 60))
  // The reading again covers 100 items, now indexes 0 to 59 and 61 to 100. Index 60 is missing
  // above the last one read and so is over; index 100 is no news, being older than the first item
  // shown.
  expect(shown()).toHaveLength(100)
  expect(shown().filter(([, isOver]) => isOver)).toEqual([[waiting[60]?.cursor, true]])
  // Reads on after index 99, the last that still waits, and adds the 20 items from 100 to 119.
  await list.loadMore()
  expect(shown()).toHaveLength(120)
})

test('a memory that was settled elsewhere says what became of it', async () => {
  const at = new Date(Date.UTC(2026, 2, 4)).toISOString()
  const remembers = (): Extract<InboxItem, { kind: 'memory' }> => {
    const proposalId = crypto.randomUUID()
    return {
      kind: 'memory', cursor: inboxCursor(at, 'memory', proposalId), conversationId: null, conversationKind: null,
      proposal: { id: proposalId, botId: id, text: 'Likes tea', category: null, messageId: null, action: 'add', memoryId: null, resolvedMemoryId: null, status: 'pending', createdAt: at },
    }
  }
  const [kept, refused] = [remembers(), remembers()]
  const { brain, list, change } = await open([kept, refused])
  // Both events have the same reason; the `memoryId` alone makes the first a yes and the second,
  // without one, a no.
  brain.emit('memory.changed', { botId: id, reason: 'resolved', proposalId: kept.proposal.id, memoryId: id })
  brain.emit('memory.changed', { botId: id, reason: 'resolved', proposalId: refused.proposal.id })
  // The empty answer takes nothing away: items already over are kept as they are.
  await change([])
  expect(list.getSnapshot().items).toMatchObject([
    { isOver: true, item: { proposal: { status: 'accepted' } } },
    { isOver: true, item: { proposal: { status: 'rejected' } } },
  ])
})
