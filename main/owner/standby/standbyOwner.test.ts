/*
 * Drives StandbyOwner through sleep, wake, failure and stop with an imitation brain, a faked clock
 * and a real temporary folder. setUp() ties launch, retire and the brain's phase together, so the
 * owner meets a brain that exists only between launch and retire. The tests move time with pass()
 * and then compare the published phases and the numbers of calls.
 */
import { mkdtempSync, realpathSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { BrainWakeResult, WakePlan } from '#contract/brain/wake.ts'

import { StandbyOwner, type StandbyOptions } from './standbyOwner.ts'

const id = '6f1c2b1e-0a4d-4f0e-9a55-0d9f6f0c7a11'
const START = Date.parse('2026-01-01T00:00:00.000Z')
const plan = (changes: Partial<WakePlan> = {}): WakePlan => ({
  epoch: id, revision: 1, builtAt: new Date(START).toISOString(), nextAt: null, checksAt: null, pollAt: null, folders: [], polling: false, ...changes,
})

let folder: string
beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'standby-')))
  // Only these three are faked. setImmediate and the file system stay real, which pass() and the
  // folder watches depend on.
  vi.useFakeTimers({ now: START, toFake: ['setTimeout', 'clearTimeout', 'Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(folder, { recursive: true, force: true })
})

function setUp(wakePlan = plan(), changes: Partial<StandbyOptions> = {}) {
  let running = false
  let phase: BrainWakeResult['report']['phase'] = 'working'
  // Reads the phase at the time of the call, so a report after prepare() or commit() shows how far
  // the brain has gone, and only a working brain can sleep.
  const answer = (more: Partial<BrainWakeResult> = {}): BrainWakeResult => ({
    report: { phase, plan: wakePlan, idleSince: null, canSleep: phase === 'working', blockers: [] }, ...more,
  })
  const brain = {
    report: vi.fn(async () => answer()),
    prepare: vi.fn(async () => {
      phase = 'prepared'
      return answer({ ticket: { id, epoch: id, revision: 1, expiresAt: new Date(START).toISOString() } })
    }),
    commit: vi.fn(async () => {
      phase = 'committed'
      return answer({ committed: true })
    }),
    resume: vi.fn(async () => {
      phase = 'working'
      return answer()
    }),
  }
  const launch = vi.fn(async () => {
    running = true
    phase = 'working'
  })
  const retire = vi.fn(async () => void (running = false))
  const phases: string[] = []
  const owner = new StandbyOwner({
    signal: new AbortController().signal,
    eligible: () => true,
    // Nothing is returned before launch or after retire, which makes the owner launch instead of
    // resuming.
    brain: () => (running ? brain : undefined),
    launch,
    retire,
    changed: (next) => void phases.push(next),
    failed: () => {},
    ...changes,
  })
  /** Lets so much time pass, and whatever it brings about come to its end. */
  const pass = async (ms: number): Promise<void> => {
    await vi.advanceTimersByTimeAsync(ms)
    // Moving the faked clock does not complete real file calls; these turns of the event loop give
    // them time to finish.
    for (let turn = 0; turn < 50; turn++) await new Promise((resolve) => void setImmediate(resolve))
  }
  return { owner, brain, launch, retire, phases, pass }
}

test('a brain that nobody needs ends, and comes back for what it had planned', async () => {
  // Standby begins at 30 s. The timer waits at most 30 s at a time, so it looks at 60 s and 90 s,
  // finds 95 s not yet reached, and wakes the brain at 95 s.
  const { owner, launch, retire, phases, pass } = setUp(plan({ nextAt: new Date(START + 95_000).toISOString() }))
  // Two wakes at the same time share one launch, hence the single call counted below.
  await Promise.all([owner.wake('host'), owner.wake('gui')])
  owner.start()
  await pass(30_000)
  expect(phases).toEqual(['waking', 'working', 'preparing', 'prepared', 'standby'])
  expect([launch.mock.calls.length, retire.mock.calls.length]).toEqual([1, 1])
  await pass(60_000)
  expect(owner.phase).toBe('standby')
  await pass(6_000)
  expect(owner.phase).toBe('working')
  expect(launch).toHaveBeenCalledTimes(2)
})

test('a change in a planned folder wakes it, and a folder that took the place of a planned one lets it not sleep', async () => {
  const { dev, ino } = statSync(folder)
  const planned = { triggerId: id, routineId: id, path: folder, events: 'new', pattern: '*', recursive: false, cooldownMin: 1, dev: String(dev) } as const
  // The inode is given in hexadecimal here and the device in decimal; BigInt() reads both forms.
  const good = setUp(plan({ folders: [{ ...planned, ino: `0x${ino.toString(16)}` }] }))
  await good.owner.wake('host')
  good.owner.start()
  await good.pass(30_000)
  await vi.waitFor(() => expect(good.owner.phase).toBe('standby'))
  writeFileSync(join(folder, 'new'), '')
  await vi.waitFor(() => expect(good.owner.phase).toBe('working'))

  // The inode does not match the folder's own, so the watch is refused after 'preparing' and the
  // attempt ends by resuming the brain.
  const replaced = setUp(plan({ folders: [{ ...planned, ino: '1' }] }))
  await replaced.owner.wake('host')
  replaced.owner.start()
  await replaced.pass(30_000)
  await vi.waitFor(() => expect(replaced.phases.slice(2)).toEqual(['preparing', 'working']))
  expect(replaced.brain.resume).toHaveBeenCalledWith('cancel', expect.anything())
  expect(replaced.retire).not.toHaveBeenCalled()
})

test('a window that opens while the brain prepares for its sleep keeps it awake', async () => {
  const { owner, brain, phases, retire, pass } = setUp()
  await owner.wake('host')
  owner.start()
  const prepare = brain.prepare.getMockImplementation()!
  let woken: Promise<void> | undefined
  // The wake arrives in the middle of the attempt. It raises the revision, so the ticket that
  // prepare() still returns is no longer used.
  brain.prepare.mockImplementationOnce(() => {
    woken = owner.wake('gui')
    return prepare()
  })
  await pass(30_000)
  await woken
  // The pending wake finds the brain already working again, so no second 'waking' appears.
  expect(phases.slice(2)).toEqual(['preparing', 'working'])
  expect(retire).not.toHaveBeenCalled()
})

test('after failures only people and requests are served at once, and time tries again', async () => {
  const launch = vi.fn(async () => {})
  const { owner, pass } = setUp(plan(), { launch })
  await owner.wake('host')
  owner.start()
  launch.mockRejectedValue(new Error('broken'))
  // The waits after these failures are 5, 10 and 20 s. An urgent reason ignores them, so all three
  // attempts reach launch().
  for (let time = 0; time < 3; time++) await expect(owner.wake('gui')).rejects.toThrow('broken')
  await pass(19_000)
  // At 19 s the 20 s wait is not over, so a reason that is not urgent is refused. The refusal also
  // sets the timer anew, to 49 s.
  await expect(owner.wake('power')).rejects.toThrow('background_wake_backoff')
  launch.mockResolvedValue()
  // This reaches 50 s, past the tick at 49 s, which tries the launch again unasked.
  await pass(31_000)
  expect(owner.phase).toBe('working')
})

test('an owner that stops wakes nothing any more, and ends its brain', async () => {
  const { owner, launch, retire, pass } = setUp()
  await owner.wake('host')
  owner.start()
  await owner.stop()
  await pass(60_000)
  await expect(owner.wake('gui')).rejects.toThrow('background_owner_stopping')
  // The one launch is the first wake, and the one retire comes from stop(); the minute that passes
  // adds neither.
  expect([launch.mock.calls.length, retire.mock.calls.length]).toEqual([1, 1])
})
