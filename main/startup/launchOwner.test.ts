/*
 * Launches real owner processes from a fixture script, with a fresh temporary data folder for
 * every test, and checks when a launch reuses, replaces or refuses the owner on record. The tests
 * kill owners, rewrite their record or change the version between two launches, then compare
 * process ids and progress events. Owners outlive a launch, so cleanup finds them through the
 * record in the folder.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { errorCode } from '#platform/base/systemError.ts'

import type { BackgroundConnection } from './connection.ts'
import { readDescriptor } from './descriptor.ts'
import { type LaunchOptions, type LaunchProgress, launchBackground } from './launchOwner.ts'
import { prelaunchBackground } from './prelaunchOwner.ts'
import { processAlive } from './processes.ts'
import { drainBackgroundOwner, waitBackgroundExit } from './stopOwner.ts'

let dataDir: string
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), 'own-'))
})
// The owner runs detached and would outlive the test, so it is killed before its folder goes. A
// record that is missing or can't be read counts as no owner.
afterEach(async () => {
  const left = await readDescriptor(dataDir).catch(() => undefined)
  if (left && processAlive(left.pid)) process.kill(left.pid, 'SIGKILL')
  rmSync(dataDir, { recursive: true, force: true })
})

const common = (version: string) => ({
  dataDir,
  version,
  dev: false,
  env: process.env,
  owner: { file: process.execPath, args: [join(import.meta.dirname, 'fixtures', 'owner.ts'), dataDir, version] },
})

/**
 * The given options are spread last and so override the common ones, such as dev. The events array
 * keeps filling while the launch runs.
 */
async function launch(version = '1', options: Partial<LaunchOptions> = {}) {
  const events: LaunchProgress[] = []
  const connection = await launchBackground({
    ...common(version),
    progress: (event) => events.push(event),
    receive() {},
    closed() {},
    ...options,
  })
  return { connection, events }
}

const drain = (connection: BackgroundConnection, explicitStop: boolean) =>
  drainBackgroundOwner({ dataDir, connection, attached: false, explicitStop, signal: AbortSignal.timeout(10_000) })

/**
 * Gives undefined when something accepts the connection, else the error code. The socket is
 * destroyed either way, so a probe leaves nothing open.
 */
function connectionError(endpoint: string): Promise<string | undefined> {
  const { promise, resolve } = Promise.withResolvers<string | undefined>()
  const socket = connect(endpoint, () => resolve(undefined)).on('error', (error) => resolve(errorCode(error)))
  return promise.finally(() => socket.destroy())
}

test('an owner is started when none runs, found when one does, and gone when it was stopped', async () => {
  const first = await launch()
  expect(first.events[0]).toBe('spawned')
  expect(first.events.at(-1)).toBe('owner_connected')
  // The first attempt already connects, so there is neither a spawn nor a retry to report.
  const second = await launch()
  expect(second.events).toEqual(['owner_connected'])
  const { pid } = second.connection.descriptor
  expect(pid).toBe(first.connection.descriptor.pid)

  // Without an explicit stop the owner stays up, which leaves the second drain something to end.
  expect(await drain(second.connection, false)).toBe('unattached')
  expect(await drain(second.connection, true)).toBe('stopped')
  expect(processAlive(pid)).toBe(false)
})

test('a killed owner keeps nobody waiting, and is replaced at once', async () => {
  const lost = (await launch()).connection
  const { pid } = lost.descriptor
  process.kill(pid, 'SIGKILL')
  const signal = AbortSignal.timeout(10_000)
  // This promise never settles, so the drain can only finish by noticing that the process is gone,
  // not by getting a new connection.
  const reconnect = (): Promise<never> => new Promise(() => {})
  expect(await drainBackgroundOwner({ dataDir, connection: lost, attached: true, explicitStop: false, signal, reconnect })).toBe('stopped')
  const { connection, events } = await launch()
  expect(events[0]).toBe('spawned')
  expect(connection.descriptor.pid).not.toBe(pid)
})

test.each<[string, string, Partial<LaunchOptions>]>([
  ['the same build', '1', {}],
  ['another build', '2', {}],
  ['a development build', '2', { dev: true }],
])('a process that has got the id of a killed owner keeps %s from nothing', async (_, version, options) => {
  const { pid, endpoint } = (await launch('1')).connection.descriptor
  process.kill(pid, 'SIGKILL')
  // Its threads may hold the socket a moment longer than the process seems to live.
  await expect.poll(() => connectionError(endpoint)).toBe('ECONNREFUSED')
  // An idle process that lives on but has nothing to do with the owner.
  const stranger = spawn(process.execPath, ['--eval', 'setInterval(() => {}, 1000)'])
  try {
    const record = join(dataDir, 'background-runtime', 'owner.json')
    // Only the ids change; endpoint and version stay those of the killed owner. The record then
    // names a living process while nobody listens, so the launch can't go by the process id and
    // replaces the owner after 3000 ms of silence at the latest.
    writeFileSync(record, JSON.stringify({ ...JSON.parse(readFileSync(record, 'utf8')), pid: stranger.pid, utilityPid: stranger.pid }))
    const { connection } = await launch(version, options)
    expect(connection.descriptor.version).toBe(version)
  } finally {
    stranger.kill()
  }
}, 30_000)

test('a killed owner of another build stands in nobody’s way, not even in that of a development build', async () => {
  const { pid } = (await launch('1')).connection.descriptor
  process.kill(pid, 'SIGKILL')
  await expect.poll(() => processAlive(pid)).toBe(false)
  const { connection } = await launch('2', { dev: true })
  expect(connection.descriptor.version).toBe('2')
})

test('an owner of another build ends before the new one starts; a development build leaves it alone', async () => {
  const old = (await launch('1')).connection.descriptor
  // The old owner still listens, and a development launch never drains one, so the mismatch error
  // comes through before anything is spawned.
  await expect(launch('2', { dev: true })).rejects.toThrow('background_version_mismatch_stop_old_owner_first')
  const { connection, events } = await launch('2')
  // Retries are left out because their number depends on how fast the new owner gets ready. The
  // order of the others is fixed: the old process has exited before the new one is spawned.
  expect(events.filter((event) => event !== 'retry')).toEqual([
    'upgrade_drain_started',
    'upgrade_connected',
    'upgrade_stop_requested',
    'upgrade_drained',
    'retiring_owner_exited',
    'spawned',
    'owner_connected',
  ])
  expect(connection.descriptor.version).toBe('2')
  expect(processAlive(old.pid)).toBe(false)
})

test('an early launch is handed over once with what has happened, or given up', async () => {
  const prelaunch = prelaunchBackground(common('1'))
  // Resolves at the first progress event or when the launch settles, so the connection may not
  // exist yet. Taking waits for it and then replays the stored events.
  await prelaunch.decided
  const events: LaunchProgress[] = []
  const handlers = { receive() {}, closed() {}, progress: (event: LaunchProgress) => events.push(event) }
  const connection = await prelaunch.take(handlers)
  expect(events).toContain('owner_connected')
  await expect(prelaunch.take(handlers)).rejects.toThrow('background_prelaunch_unavailable')
  // After a successful take this does nothing, which the answer to the next request confirms.
  prelaunch.dispose()
  expect(await connection.control({ type: 'state' })).toMatchObject({ lifecycle: 'ready' })

  const unused = prelaunchBackground(common('1'))
  unused.dispose()
  await expect(unused.take(handlers)).rejects.toThrow('background_prelaunch_unavailable')
})

test('the wait for an exit ends with its time', async () => {
  // The owner is alive and nobody has asked it to stop, so the 50 ms run out.
  const { descriptor } = (await launch()).connection
  await expect(waitBackgroundExit(dataDir, descriptor.pid, AbortSignal.timeout(50))).rejects.toThrow('background_actual_exit_unconfirmed')
})
