/*
 * Drives the two request bridges with fake timers and a `send` or `post` that only records. The
 * tests build replies from the recorded ids, so they decide which question is answered, when and
 * in what order. Each then compares all outcomes at once, by the position of the question.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { BackgroundBrainRequest } from '#contract/brain/background.ts'
import type { BrainWakeRequest } from '#contract/brain/wake.ts'

import { createBackgroundControl } from './backgroundControl.ts'
import { createBrainWakeBridge } from './brainWakeBridge.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const preferences = { exitBehavior: 'stop', startAtLogin: false } as const
const report = { phase: 'working', plan: null, idleSince: null, canSleep: false, blockers: ['gui'] } as const

test('preferences come back to whoever asked, or a reason does', async () => {
  const sent: BackgroundBrainRequest[] = []
  let available = true
  const control = createBackgroundControl({ available: () => available, post: (message) => void sent.push(message) })
  const asked = Array.from({ length: 4 }, () => control.request({ operation: 'preferences' }))
  // Attached before anything is rejected, so that no rejection goes unhandled.
  const outcome = Promise.allSettled(asked)
  const reply = (index: number) => ({ type: 'background-reply', id: sent[index]!.id, ok: true }) as const
  // Question 1 is answered before question 0, so the id must decide and not the order. Reply 0 has
  // no preferences and fails. Reply 2 arrives at 89,999 ms, just in time, and question 3 runs out
  // at 90,000.
  control.settle({ ...reply(1), preferences })
  control.settle(reply(0))
  vi.advanceTimersByTime(89_999)
  control.settle({ ...reply(2), preferences })
  vi.advanceTimersByTime(1)
  expect(await outcome).toMatchObject([
    { reason: new Error('brain_control_failed') },
    { value: preferences },
    { value: preferences },
    { reason: new Error('brain_control_timeout') },
  ])
  // The entry is gone by now, and the late reply must pass without an error.
  control.settle({ ...reply(3), preferences })
  available = false
  await expect(control.request({ operation: 'preferences' })).rejects.toThrow('brain_unavailable')
  expect(vi.getTimerCount()).toBe(0)
})

test('sleep is asked for sixteen times at most, and every question ends', async () => {
  const sent: BrainWakeRequest[] = []
  const bridge = createBrainWakeBridge((request) => void sent.push(request))
  const cancelled = new AbortController()
  // Three different questions and thirteen reports make sixteen, which fills the bridge, so the
  // next one is refused at once.
  const asked = [
    bridge.report(),
    bridge.prepare({ epoch: crypto.randomUUID(), revision: 1, folders: [] } as { epoch: string; revision: number }),
    bridge.resume('gui', cancelled.signal),
    ...Array.from({ length: 13 }, () => bridge.report()),
  ]
  const outcome = Promise.allSettled(asked)
  await expect(bridge.report()).rejects.toThrow('brain_wake_busy')
  // `prepare` picks its two fields, so `folders` isn't sent.
  expect(Object.keys(sent[1]!.control)).toEqual(['operation', 'epoch', 'revision'])

  const reply = (index: number, ok: boolean) => ({ type: 'brain-wake-reply', id: sent[index]!.id, ok, ...(ok && { result: { report } }) })
  expect(bridge.receive(reply(0, true))).toBe(true)
  expect(bridge.receive(reply(1, false))).toBe(true)
  expect(bridge.receive({ type: 'ready' })).toBe(false)
  // The abort comes first and settles question 2, so the disconnect after it can't change that
  // reason; it ends only those still waiting.
  cancelled.abort()
  bridge.disconnected()
  expect((await outcome).slice(0, 4)).toMatchObject([
    { value: { report } },
    { reason: new Error('brain_wake_failed') },
    { reason: new Error('brain_wake_cancelled') },
    { reason: new Error('brain_wake_disconnected') },
  ])
  expect(bridge.receive(reply(2, true))).toBe(true)
})
