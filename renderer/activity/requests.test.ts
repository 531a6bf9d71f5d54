/*
 * Plays both ends of a connection to see how Requests merges events with reads. The helper starts
 * a Requests on one peer and lets each test answer approvals.pending on the other, so a test
 * decides when a read ends, what it returns and whether it fails.
 */
import { expect, test, vi } from 'vitest'

import type { Approval } from '#contract/approvals/approval.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { Requests } from './requests.ts'

const [botId, other] = [crypto.randomUUID(), crypto.randomUUID()]

const asked = (changes: Partial<Approval> = {}): Approval => ({
  id: crypto.randomUUID(), botId, runId: other, messageId: other, toolCallId: 'call', category: 'run_command', risk: 'normal', title: 'Run a command',
  facts: [], canRemember: false, isolation: { available: true }, status: 'pending', remembered: false,
  expiresAt: '2026-03-04T08:30:00.000Z', createdAt: '2026-03-04T08:00:00.000Z', resolvedAt: null, ...changes,
})

/**
 * The start inside already begins a read, so a test's own refresh is the second one and aborts the
 * first if that still runs.
 */
function follow(read: (before: string | undefined) => Promise<Approval[]>) {
  const [page, brain] = connectedPeers(Methods, Events)
  brain.handle('approvals.pending', ({ before }) => read(before))
  const changed = vi.fn<(failed: boolean) => void>()
  const requests = new Requests(page, botId, changed)
  const stop = requests.start()
  return { brain, requests, changed, stop, ids: () => requests.all.map(({ id, status }) => [id, status]) }
}

test('a request that came while the others were read stays, and one that was answered is never asked again', async () => {
  const [first, second] = [asked(), asked()]
  const reads = [Promise.withResolvers<Approval[]>(), Promise.withResolvers<Approval[]>()]
  let count = 0
  const { brain, ids } = follow(() => reads[count++]!.promise)
  brain.emit('approval.requested', first)
  reads[0]!.resolve([])
  // The request heard during the first read makes its empty answer stale. Refresh therefore asks
  // again instead of deleting first as no longer waiting.
  await vi.waitFor(() => expect(count).toBe(2))
  expect(ids()).toEqual([[first.id, 'pending']])
  reads[1]!.resolve([first, second])
  await vi.waitFor(() => expect(ids()).toHaveLength(2))
  brain.emit('approval.resolved', { id: first.id, status: 'denied', remembered: false })
  // A request that is known and no longer pending is not overwritten, so first stays denied. The
  // next one carries another botId and is dropped.
  brain.emit('approval.requested', first)
  brain.emit('approval.requested', asked({ botId: other }))
  expect(ids()).toEqual([[first.id, 'denied'], [second.id, 'pending']])
})

test('all that waits is read, however much it is', async () => {
  const all = Array.from({ length: 250 }, () => asked())
  const { requests, ids } = follow(async (before) => {
    // The first page holds items 0 to 199. With the id of item 199 as before, from becomes 200 and
    // the last 50 follow.
    const from = before === undefined ? 0 : all.findIndex(({ id }) => id === before) + 1
    return all.slice(from, from + 200)
  })
  await requests.refresh()
  expect(ids()).toHaveLength(250)
})

test('what can’t be read is said, and what is known stays', async () => {
  const known = asked()
  let fails = false
  const { requests, changed, ids } = follow(async () => {
    if (fails) throw new Error('disk')
    return [known]
  })
  await requests.refresh()
  fails = true
  await expect(requests.refresh()).rejects.toThrow()
  // The map is changed only after a whole read succeeded, so a failure reports true and leaves the
  // entries alone.
  expect(changed).toHaveBeenLastCalledWith(true)
  expect(ids()).toEqual([[known.id, 'pending']])
})
