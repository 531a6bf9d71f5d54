/*
 * Runs the request queue with an in-memory transport and a clock that moves only when told.
 * `setUp` records what goes to the owner and what comes back to pages, and the tests answer by
 * hand using the ids found in `sent`. The expected counts follow from a capacity of 16 requests in
 * flight and 64 waiting, with the last two places of each closed to ordinary methods.
 */
import * as z from 'zod'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { GuiRpcRequest } from '#contract/desktop/businessPort.ts'

import { createGuiRequestQueue } from './requestQueue.ts'

/**
 * The strict params let a test provoke a schema failure with a wrong type.
 */
const entry = { params: z.strictObject({ text: z.string().optional() }).optional(), result: z.unknown() }
const methods = { 'bots.list': entry, 'teams.cancel': entry, 'chat.abort': entry }

function setUp({ maxBytes = 1_000_000, send }: { maxBytes?: number; send?: () => void } = {}) {
  const sent: GuiRpcRequest[] = []
  const replies: unknown[] = []
  const failed = vi.fn()
  const queue = createGuiRequestQueue({
    methods,
    maxBytes,
    send: send ?? ((request) => void sent.push(request)),
    reply: (document, message) => void replies.push([document, message]),
    failed,
  })
  const request = (method: string, id: string | number = method, params?: unknown): void =>
    queue.receive('page', { jsonrpc: '2.0', id, method, ...(params !== undefined && { params }) })
  const fill = (count: number): void => {
    // Each id differs, because a repeated id that is still open would be refused as a duplicate.
    for (let index = 0; index < count; index++) request('bots.list', `fill-${index}`)
  }
  return { queue, sent, replies, failed, request, fill }
}

const refusal = (id: string | number, code: number, message: string) => ['page', { jsonrpc: '2.0', id, error: { code, message } }]

// Deadlines are compared with Date.now() and enforced by setTimeout, so both have to stand still
// for exact results.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('an answer finds the page and the id that asked', () => {
  const { queue, sent, replies, request } = setUp()
  request('bots.list', 7)
  const [forwarded] = sent
  expect(forwarded).toEqual({ jsonrpc: '2.0', id: expect.any(String), method: 'bots.list' })
  expect(queue.response({ jsonrpc: '2.0', id: 'somebody else', result: [] })).toBe(false)
  expect(queue.response({ jsonrpc: '2.0', id: forwarded!.id, result: [] })).toBe(true)
  // The first answer removed the route, so a repeated one is no longer awaited.
  expect(queue.response({ jsonrpc: '2.0', id: forwarded!.id, result: [] })).toBe(false)
  expect(replies).toEqual([['page', { jsonrpc: '2.0', id: 7, result: [] }]])
})

test('the last places are kept for cancelling and stopping', () => {
  const { queue, sent, replies, request, fill } = setUp()
  fill(15)
  // An ordinary request needs more than two free places: with 13 in flight three are free and the
  // 14th goes, then two are free and the 15th waits.
  expect(sent).toHaveLength(14)
  request('teams.cancel')
  request('teams.cancel', 'second')
  request('chat.abort')
  expect(sent.map(({ method }) => method).slice(14)).toEqual(['teams.cancel', 'chat.abort'])

  // One answer leaves a single free place, too few for the waiting cancel; the second leaves two,
  // and the cancel overtakes the older list request.
  queue.response({ id: sent[0]!.id, result: null })
  queue.response({ id: sent[1]!.id, result: null })
  expect(sent.at(-1)).toMatchObject({ method: 'teams.cancel' })
  expect(replies).toHaveLength(2)
})

test('a full queue still takes what stops something', () => {
  const { replies, request, fill } = setUp()
  // 14 go out and 62 wait, which is 64 less the two kept places, so the next ordinary request is
  // refused.
  fill(14 + 62)
  expect(replies).toEqual([])
  request('bots.list', 'one more')
  expect(replies).toEqual([refusal('one more', -32011, 'GUI request queue full')])
  request('teams.cancel')
  // One cancel and one abort take the last places in flight; the second of each fills the queue to
  // 63 and then 64, so only the final abort is turned away.
  request('teams.cancel', 'again')
  request('chat.abort')
  request('chat.abort', 'waiting')
  expect(replies).toHaveLength(1)
  request('chat.abort', 'last')
  expect(replies).toHaveLength(2)
})

test('large requests wait for the bytes on their way, small urgent ones do not', () => {
  // Ordinary requests may use 200,000 - 2 * 32,768 = 134,464 bytes: one of about 100,000 fits on
  // its way, two don't. The abort may use the full 200,000.
  const { queue, sent, request } = setUp({ maxBytes: 200_000 })
  request('bots.list', 'a', { text: 'x'.repeat(100_000) })
  request('bots.list', 'b', { text: 'x'.repeat(100_000) })
  request('chat.abort')
  expect(sent.map(({ method }) => method)).toEqual(['bots.list', 'chat.abort'])
  queue.response({ id: sent[0]!.id, result: null })
  expect(sent).toHaveLength(3)
})

test('what may not pass is answered at once', () => {
  const { queue, sent, replies, request } = setUp()
  request('bots.remove')
  // An inherited property of the table object must not pass for a method.
  request('toString')
  request('bots.list', 1, { text: 5 })
  request('bots.list', 2)
  request('bots.list', 2)
  const late = (id: string, deadline: number): void =>
    queue.receive('page', { kind: 'request', deadline, message: { jsonrpc: '2.0', id, method: 'bots.list' } })
  late('past', Date.now())
  // 2 ** 31 ms is one more than the longest delay that a timer can hold.
  late('far', Date.now() + 2 ** 31)
  // Matches no known message, so it gets no answer at all.
  queue.receive('page', { id: 3 })
  expect(sent).toHaveLength(1)
  expect(replies).toEqual([
    refusal('bots.remove', -32601, 'Method not found'),
    refusal('toString', -32601, 'Method not found'),
    refusal(1, -32602, 'Schema validation failed'),
    refusal(2, -32600, 'Duplicate RPC id'),
    refusal('past', -32000, 'RPC timed out'),
    refusal('far', -32000, 'RPC timed out'),
  ])
})

test('a request that waits past its deadline never reaches the owner', () => {
  const { queue, sent, replies, fill, request } = setUp()
  fill(14)
  request('bots.list', 'late')
  // A bare request carries no deadline and gets the default of 30 seconds.
  vi.advanceTimersByTime(30_000)
  expect(replies).toEqual([refusal('late', -32000, 'RPC timed out')])
  queue.response({ id: sent[0]!.id, result: null })
  expect(sent).toHaveLength(14)
})

test('a page that gives up or goes gets no late answers, and its successor may use the same ids', () => {
  const { queue, sent, replies, fill, request } = setUp()
  fill(14)
  request('bots.list', 'waiting')
  // Already sent, so it gets no refusal, but it keeps its place until the owner answers.
  queue.receive('page', { kind: 'cancel', id: 'fill-0' })
  queue.retire('page')
  expect(replies).toEqual([refusal('waiting', -32001, 'GUI request cancelled')])
  queue.receive('next page', { jsonrpc: '2.0', id: 'fill-0', method: 'bots.list' })
  // Walks a copy, since the first answer frees a place and the successor's request is then added
  // to `sent`.
  for (const { id } of [...sent]) queue.response({ id, result: null })
  expect(replies.slice(1)).toEqual([])
  queue.response({ id: sent.at(-1)!.id, result: 'new' })
  expect(replies.slice(1)).toEqual([['next page', { id: 'fill-0', result: 'new' }]])
})

test('a broken transport fails everything until the connection is lost and made anew', () => {
  let broken = true
  const { queue, replies, failed, request } = setUp({ send: () => { if (broken) throw new Error('gone') } })
  request('bots.list', 1)
  request('bots.list', 2)
  expect(failed).toHaveBeenCalledTimes(1)
  // The first was refused when its send threw, the second on arrival because the queue was already
  // broken.
  expect(replies).toEqual([refusal(1, -32001, 'GUI transport closed'), refusal(2, -32001, 'GUI transport closed')])
  broken = false
  queue.disconnected()
  request('bots.list', 3)
  expect(replies).toHaveLength(2)
})
