/*
 * Runs attachOwner against a scripted owner that answers each state request with the next prepared
 * state. The helper records what the page was sent, which pids were passed to launch and how often
 * an attach was made. The tests cover a normal start, an owner that is retiring, owners that keep
 * ending, and a failure that no retry can mend.
 */
import { expect, test, vi } from 'vitest'

import type { BackgroundControl } from '#contract/wire/control.ts'
import { IndependentBackgroundStateSchema, type OwnerLifecycle } from '#contract/wire/ownerState.ts'

import { createStartupWake } from '../startup/startupWake.ts'
import { attachOwner } from './attachOwner.ts'
import { LaunchTimeline } from './launchTimeline.ts'

/**
 * Goes through the real schema, so a prepared state that the schema refuses fails in the test
 * itself.
 */
const state = (lifecycle: OwnerLifecycle, more: object = {}) =>
  IndependentBackgroundStateSchema.parse({
    lifecycle,
    instance: null,
    version: '1',
    startedAt: null,
    preferences: {},
    effectiveExitBehavior: 'stop',
    clients: 0,
    management: { kind: 'systemd-user', available: false, registered: null, enabled: null, reason: 'unpackaged' },
    ...more,
  })

/** An owner with these answers, the last of them for ever. Waiting takes no time here, only turns. */
async function attach(answers: object[], disconnected = false) {
  const sent: unknown[] = []
  const launched: (number | undefined)[] = []
  const attached = vi.fn()
  const wake = createStartupWake()
  const result = await attachOwner({
    link: {
      disconnected,
      connection: {
        descriptor: { protocol: 1, instance: '', version: '1', endpoint: '', token: '', pid: 7, utilityPid: null },
        send: vi.fn(), sendAsync: vi.fn(), control: vi.fn(), close: vi.fn(),
      },
      control: async (control: BackgroundControl) => {
        // Wakes the loop with each message, so that it needn't sit out its poll interval.
        wake.notify()
        if (control.type === 'attach') return attached()
        // The last answer is repeated, not taken, so extra polls still get a valid state.
        return answers.length > 1 ? answers.shift() : answers[0]
      },
    },
    launch: async (retiringPid) => void launched.push(retiringPid),
    window: { destroyed: false, send: (_channel, value) => void sent.push(value) },
    wake,
    timeline: new LaunchTimeline(),
    signal: AbortSignal.timeout(5000),
    failure: () => undefined,
  })
  return { result, sent, launched, attached }
}

test('the page hears of each step of a start, once', async () => {
  const starting = state('starting', { startupPhase: 'migrations' })
  // The repeated state must not be sent twice. The empty object is no valid state, so that poll
  // fails and the next one goes on to ready.
  const { result, sent, attached } = await attach([state('starting'), starting, starting, {}, state('ready')])
  expect(result).toBe(true)
  expect(attached).toHaveBeenCalledTimes(1)
  expect(sent).toEqual([
    { lifecycle: 'starting', phase: null },
    { lifecycle: 'starting', phase: 'migrations' },
    { lifecycle: 'ready', phase: null },
  ])
})

test('an owner on its way out is waited for and followed by another', async () => {
  // The 7 is the pid in the link's descriptor, handed to launch so that it can wait for that owner
  // to end.
  expect(await attach([state('stopping'), state('ready')])).toMatchObject({ result: true, launched: [7] })
})

test('owners that all end are not waited for any longer', async () => {
  // The link stays disconnected through every launch, so the loop uses up its relaunches and then
  // throws without having polled.
  await expect(attach([], true)).rejects.toThrow('background_owner_exited')
})

test('data of a newer version ends the start at once', async () => {
  await expect(attach([state('failed', { startupFailure: 'database_newer_than_app' })])).rejects.toThrow('database_newer_than_app')
})
