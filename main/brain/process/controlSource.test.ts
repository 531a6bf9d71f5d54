/*
 * Pins down the queue's order, its replacement by key, its limit and what a failing listener does
 * to it. Only values of the type "newest" have a key here, so values of the type "event" pile up
 * while "newest" ones replace each other.
 */
import { expect, test, vi } from 'vitest'

import { createControlSource } from './controlSource.ts'

interface Control {
  type: string
  at?: number
}
const source = (failed = vi.fn()) => createControlSource<Control>(({ type }) => type === 'newest' ? type : undefined, failed)

test('values wait for the consumer in order, and a newer one takes the place of its kind', async () => {
  const controls = source()
  const gate = Promise.withResolvers<void>()
  const seen: Control[] = []
  controls.push({ type: 'newest', at: 1 })
  controls.subscribe(async (control) => {
    seen.push(control)
    await gate.promise
  })
  // The first value is already with the listener, which the gate holds. Of the rest, 2 waits ahead
  // of the event until 3 removes it and joins at the back, which leaves the event and then 3.
  controls.push({ type: 'newest', at: 2 })
  controls.push({ type: 'event' })
  controls.push({ type: 'newest', at: 3 })
  expect(seen).toEqual([{ type: 'newest', at: 1 }])
  expect(controls.isIdle()).toBe(false)

  const stopped = controls.stop()
  expect(() => controls.push({ type: 'event' })).toThrow('control_source_closed')
  gate.resolve()
  await stopped
  expect(seen).toEqual([{ type: 'newest', at: 1 }, { type: 'event' }, { type: 'newest', at: 3 }])
  expect(controls.isIdle()).toBe(true)
  expect(() => controls.subscribe(() => {})).toThrow('control_source_closed')
})

test('it takes 128 values at most', () => {
  const controls = source()
  // Nobody subscribes, so nothing leaves the queue and the 129th push meets the limit.
  for (let count = 0; count < 128; count++) controls.push({ type: 'event' })
  expect(() => controls.push({ type: 'event' })).toThrow('control_source_overflow')
})

test('a consumer that fails closes it', async () => {
  const failed = vi.fn()
  const controls = source(failed)
  const fault = new Error('fault')
  const other = vi.fn()
  controls.subscribe(() => Promise.reject(fault))
  controls.subscribe(other)
  controls.push({ type: 'event' })
  await vi.waitFor(() => expect(failed).toHaveBeenCalledWith(fault))
  // Listeners take turns, so the second never gets a value on which the first one failed.
  expect(other).not.toHaveBeenCalled()
  expect(() => controls.push({ type: 'event' })).toThrow(fault)
  await expect(controls.stop()).rejects.toBe(fault)
})
