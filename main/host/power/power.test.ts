/*
 * Checks the power code from the single lease up to the routine host, then the outbox and the
 * reading of the Linux supply files. The tests in the first group run on fake time, because
 * leases, the waiting limit and the activity interval all depend on the clock. The others need no
 * clock: the outbox is filled directly, and linuxPower reads a temporary folder laid out like the
 * kernel's.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import type { KeepAwakeRequest, RoutineControl } from '#contract/routines/power.ts'
import { Emitter } from '#platform/base/event.ts'
import type { ShellPower } from '#platform/shell/api.ts'

import { linuxPower } from './linuxPower.ts'
import { PowerLease } from './powerLease.ts'
import { RoutineHost } from './routineHost.ts'
import { RoutineOutbox } from './routineOutbox.ts'

const minutes = (count: number): number => count * 60_000
/**
 * Asks for ten minutes of running work unless a test says otherwise, with a new lease id each
 * time.
 */
const request = (fields: Partial<KeepAwakeRequest> = {}): KeepAwakeRequest =>
  ({ mode: 'always', reason: 'running', leaseId: crypto.randomUUID(), leaseMs: minutes(10), ...fields })

describe('with time at hand', () => {
  // The lease compares its deadline with performance.now() when its timer fires, so the clock and
  // the timers have to advance together.
  beforeEach(() => vi.useFakeTimers())
  afterEach(() => vi.useRealTimers())

  function setUp() {
    const blocker = { startBlocker: vi.fn(() => 1), stopBlocker: vi.fn() }
    const lease = new PowerLease({ blocker, warn: vi.fn() })
    lease.begin(1)
    return { lease, blocker }
  }

  test('the computer stays awake for as long as was asked, and for the newest brain only', () => {
    const { lease, blocker } = setUp()
    const answer = lease.request(1, request())
    expect(answer).toMatchObject({ status: 'requested', expiresAt: new Date(Date.now() + minutes(10)).toISOString() })
    // Epoch 2 was never begun, so its request fails and leaves the lease of epoch 1 as it is.
    expect(() => lease.request(2, request())).toThrow('stale_brain_epoch')
    // At exactly ten minutes nothing is left of the lease, which already counts as expired.
    vi.advanceTimersByTime(minutes(10))
    expect(blocker.stopBlocker).toHaveBeenCalledExactlyOnceWith(1)
    expect(lease.status).toBe('off')
    // The epoch number still matches after this; the request below is refused because the lease is
    // no longer active.
    lease.end()
    expect(() => lease.request(1, request())).toThrow('stale_brain_epoch')
  })

  test('on battery a lease for mains power waits for the plug', () => {
    const { lease } = setUp()
    lease.supply('battery')
    // The lease is kept and its time runs, but no blocker is held, hence "off" without an expiry.
    // The plug alone then starts the blocker, with no new request.
    expect(lease.request(1, request({ mode: 'on_ac' }))).toMatchObject({ status: 'off', expiresAt: null })
    lease.supply('ac')
    expect(lease.status).toBe('requested')
    expect(lease.request(1, request({ mode: 'never' }))).toMatchObject({ status: 'off' })
  })

  test('work that only waits keeps it awake for half an hour, however often it asks', () => {
    const { lease } = setUp()
    const ask = (reason: KeepAwakeRequest['reason']) => lease.request(1, request({ reason })).status
    // The seven requests come at minutes 0, 5, 10 and so on up to 30. The one at minute 25 asks
    // for ten minutes and gets the remaining five; the one at minute 30 gets none and answers
    // "off".
    const statuses = Array.from({ length: 7 }, () => {
      const status = ask('waiting')
      vi.advanceTimersByTime(minutes(5))
      return status
    })
    expect(statuses).toEqual([...Array.from({ length: 6 }, () => 'requested'), 'off'])
    // Running work clears the start of the waiting, so the next request that only waits has a full
    // half hour again.
    ask('running')
    expect(ask('waiting')).toBe('requested')
  })

  test('a blocker that cannot be released is tried again', () => {
    const { lease, blocker } = setUp()
    lease.request(1, request())
    // Only the first attempt to stop fails.
    blocker.stopBlocker.mockImplementationOnce(() => {
      throw new Error('stuck')
    })
    expect(lease.request(1, request({ reason: 'none' })).status).toBe('unsupported')
    // The request first releases the blocker that was stuck and then starts a new one, which makes
    // two starts in all.
    expect(lease.request(1, request()).status).toBe('requested')
    expect(blocker.startBlocker).toHaveBeenCalledTimes(2)
  })

  test('routines hear of power and presence, and sleep ends what was asked before it', async () => {
    const [suspend, resume, other] = [new Emitter<void>(), new Emitter<void>(), new Emitter<void>()]
    const power: ShellPower = {
      onSuspend: suspend.event, onResume: resume.event, onLock: other.event, onUnlock: other.event, onAc: other.event, onBattery: other.event,
      isOnBattery: () => true, idleState: () => 'active', idleSeconds: async () => 0, startBlocker: () => 1, stopBlocker() {},
    }
    const sent: RoutineControl[] = []
    const tray = vi.fn()
    // Any platform but Linux asks isOnBattery once at the start, which gives "battery" here, and
    // does not poll the kernel's files.
    const host = new RoutineHost({
      platform: 'darwin', power, logger: { info() {}, warn() {}, error() {} }, send: (control) => void sent.push(control), tray,
    })
    // Empties the list as it reads, so that each expectation sees only what was sent since the one
    // before.
    const types = () => sent.splice(0).map((control) => control.type === 'power-event' ? control.event.kind : control.type)
    host.focused('2030-01-01T10:00:00.000Z')
    // No time has passed on the fake clock, so this second turn is remembered but not sent,
    // whatever its timestamp says. ready() below sends it as the latest activity.
    host.focused('2030-01-01T10:30:00.000Z')
    host.begin(4)
    expect(types()).toEqual(['ui-active'])
    host.ready()
    expect(sent.splice(0)).toEqual([
      { type: 'power-snapshot', supply: 'battery', keepAwake: 'off', at: expect.any(String) },
      { type: 'ui-active', at: '2030-01-01T10:30:00.000Z' },
    ])
    expect(host.keepAwake(4, request()).status).toBe('requested')
    suspend.fire()
    expect(() => host.keepAwake(4, request())).toThrow('stale_brain_epoch')
    resume.fire()
    expect(host.keepAwake(4, request()).status).toBe('requested')
    // The first snapshot comes from the granted lease. Sleep releases the blocker before it is
    // reported, so a snapshot precedes "suspend". Waking begins the lease anew without changing
    // the status, and the last snapshot belongs to the request after it.
    expect(types()).toEqual(['power-snapshot', 'power-snapshot', 'suspend', 'resume', 'power-snapshot'])
    // The epoch is cleared before the blocker is released, so this change of status sends no
    // snapshot.
    host.end()
    expect(tray).toHaveBeenLastCalledWith(null)
    await host.stop()
    // The listeners are gone after stop(), so even a signal that needs no brain is no longer sent.
    suspend.fire()
    expect(types()).toEqual([])
  })
})

test('of the signals that wait for a brain the oldest are lost first, with one warning', () => {
  const warn = vi.fn()
  const outbox = new RoutineOutbox({ info() {}, warn, error() {} })
  const at = '2030-01-01T10:00:00.000Z'
  // Twenty of these shrink to one, which still takes a place. The last of the 128 pauses then
  // finds the queue full and pushes it out.
  for (let count = 0; count < 20; count++) outbox.push({ type: 'ui-active', at })
  for (let count = 0; count < 128; count++) outbox.push({ type: 'routines-pause', until: at })
  const sent: string[] = []
  outbox.flush(({ type }) => void sent.push(type))
  // The second flush finds neither signals nor the mark of an overflow, so nothing is sent or
  // warned of twice.
  outbox.flush(({ type }) => void sent.push(type))
  expect(sent).toEqual(Array.from({ length: 128 }, () => 'routines-pause'))
  expect(warn).toHaveBeenCalledOnce()
})

// A full battery says nothing either way, and a charging one proves outside power even without an
// adapter in the list. A battery without a scope file counts as the computer's own. Mains power
// together with a discharging battery is a contradiction.
test.each<{ supplies: Record<string, Record<string, string>>; supply: string }>([
  { supplies: {}, supply: 'unknown' },
  { supplies: { AC: { type: 'Mains', online: '1' }, BAT0: { type: 'Battery', status: 'Full' } }, supply: 'ac' },
  { supplies: { AC: { type: 'Mains', online: '0' }, BAT0: { type: 'Battery', status: 'Discharging' } }, supply: 'battery' },
  { supplies: { BAT0: { type: 'Battery', status: 'Charging' } }, supply: 'ac' },
  { supplies: { AC: { type: 'Mains', online: '1' }, mouse: { type: 'Battery', scope: 'Device', status: 'Discharging' } }, supply: 'ac' },
  { supplies: { AC: { type: 'Mains', online: '1' }, BAT0: { type: 'Battery', status: 'Discharging' } }, supply: 'unknown' },
])('the kernel says $supplies: $supply', async ({ supplies, supply }) => {
  const folder = mkdtempSync(join(tmpdir(), 'power-'))
  for (const [name, attributes] of Object.entries(supplies)) {
    mkdirSync(join(folder, name))
    // The line break imitates the kernel's files; without trimming, "Mains\n" would match no known
    // type.
    for (const [attribute, value] of Object.entries(attributes)) writeFileSync(join(folder, name, attribute), `${value}\n`)
  }
  expect(await linuxPower(new AbortController().signal, folder)).toBe(supply)
  rmSync(folder, { recursive: true })
})
