/*
 * Exercises `EventBuffer` directly, without a peer or a port: which numbers `resume` takes once
 * old events have been dropped, that stored events are copies, that a refused event uses up no
 * number, and which capacities the constructor refuses.
 */
import { expect, it } from 'vitest'
import * as z from 'zod'

import { RpcErrorCodes } from './errors.ts'
import { EventBuffer } from './eventBuffer.ts'

const events = { 'list.changed': z.strictObject({ items: z.array(z.number()), extra: z.unknown().optional() }) }
const unavailable = expect.objectContaining({ code: RpcErrorCodes.resumeUnavailable })

it('keeps the latest events and refuses to leave a gap', () => {
  const buffer = new EventBuffer(events, 1_000)
  expect(buffer.resume(0)).toEqual([])
  expect(() => buffer.resume(1)).toThrow(unavailable)
  for (let item = 1; item <= 1_500; item++) buffer.append('list.changed', { items: [item] })
  // With 1,500 events appended and room for 1,000, events 1 to 500 are gone. So 500 is the lowest
  // number that still resumes without a gap; after 499 the caller would miss event 500.
  const missed = buffer.resume(500)
  expect([missed.length, missed[0]?.params.seq, missed.at(-1)?.params]).toEqual([1_000, 501, { seq: 1_500, payload: { items: [1_500] } }])
  expect(buffer.resume(1_500)).toEqual([])
  expect(() => buffer.resume(499)).toThrow(unavailable)
  expect(() => buffer.resume(1_501)).toThrow(unavailable)
  expect(() => buffer.resume(-1)).toThrow(expect.objectContaining({ code: RpcErrorCodes.invalidParams }))
})

it('shares nothing with its callers', () => {
  const buffer = new EventBuffer(events)
  const extra = { name: 'before' }
  const message = buffer.append('list.changed', { items: [1], extra })
  extra.name = 'after'
  message.method = 'other'
  expect(buffer.resume(0)).toEqual([
    { jsonrpc: '2.0', method: 'list.changed', params: { seq: 1, payload: { items: [1], extra: { name: 'before' } } } },
  ])
})

it('gives a refused event no number', () => {
  const buffer = new EventBuffer(events)
  expect(() => buffer.append('list.changed', JSON.parse('{"items":["1"]}'))).toThrow('Schema validation failed')
  // A function passes `z.unknown()`, but `structuredClone` throws on it before the sequence moves,
  // so the next event still gets number 1.
  expect(() => buffer.append('list.changed', { items: [], extra: () => {} })).toThrow()
  expect(buffer.append('list.changed', { items: [] }).params.seq).toBe(1)
})

it.each([0, 1.5, Number.NaN])('cannot have a capacity of %s', (capacity) => {
  expect(() => new EventBuffer(events, capacity)).toThrow('Event buffer capacity must be a positive safe integer')
})
