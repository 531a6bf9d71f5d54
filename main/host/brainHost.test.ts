/*
 * Each test starts an owner with real brain processes behind it and watches them through the
 * callbacks that `observe` supplies. Assertions compare the whole list of reported states, so a
 * surplus or missing state fails as surely as a wrong one. Long timeouts leave room for processes
 * to start and end. Behaviour inside the brain is asked for with `ask`, whose `TEST_BRAIN`
 * variants crash or give up during startup.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import type { ShellChild } from '#platform/shell/api.ts'

import { processAlive } from '../startup/processes.ts'
import type { BrainHostOptions } from './brainHost.types.ts'
import { startTestOwner } from './fixtures/owner.ts'

/** Follows the brain through its states. */
function observe() {
  // Holds "failed: database_unreadable" when a reason came along, otherwise just the state. The
  // initial "starting" never appears, because the host only reports changes.
  const seen: string[] = []
  const children: ShellChild[] = []
  const exits: number[] = []
  return {
    seen,
    children,
    exits,
    options: {
      onChild(child) {
        children.push(child)
        child.onExit((code) => void exits.push(code))
      },
      onStatus: (state, reason) => void seen.push(reason ? `${state}: ${reason}` : state),
    } satisfies Partial<BrainHostOptions>,
    // Polls until the history equals exactly these states. Entries are never removed, so later
    // calls repeat the earlier states in front.
    until: (...states: string[]) => vi.waitFor(() => expect(seen).toEqual(states), { timeout: 60_000 }),
  }
}

test('a brain serves pages and owner, and asks the owner for what it may not hold itself', async () => {
  const { options, until, seen, children, exits } = observe()
  const order: string[] = []
  const settings = vi.fn()
  const activeRuns = vi.fn()
  await using owner = startTestOwner({
    ...options,
    env: { openai_api_key: 'lower', OPENAI_API_KEY: 'sk-1', PATH: `/from/an/editor:${process.env['PATH']}` },
    // The comparison works only because the host announces the child through `onChild` before it
    // begins the bootstrap.
    beforeBootstrap: async (pid) => void order.push(pid === children[0]?.pid ? 'published' : 'wrong pid'),
    onStartupProgress: (phase) => void order.push(phase),
    onSettings: settings,
    onActiveRuns: activeRuns,
  })
  const { host, ask } = owner
  // Nothing is ready yet, so this signal waits in the outbox, while the second `navigate`
  // overwrites the first. Only "settings" reaches the brain, as the `test.seen` checks below
  // confirm.
  host.control({ type: 'routines-resume' })
  host.navigate({ view: 'about' })
  host.navigate({ view: 'settings' })
  await expect(host.preferences()).rejects.toThrow('brain_unavailable')
  await until('ready')

  expect(order).toEqual(['published', 'fixture'])
  expect(await ask('test.origin')).toBe('interface')
  expect(await ask('test.key')).toEqual({ own: null, owner: 'sk-1' })
  expect(await ask('test.secret')).toBe('a secret')
  expect(await ask('providerImport.stage')).toMatchObject({ error: { message: 'desktop_method_unavailable' } })
  expect(await host.requirePeer().call('bots.list', {})).toEqual([])
  expect(settings).toHaveBeenCalledWith(expect.objectContaining({ language: 'en' }))

  expect(await host.preferences({ exitBehavior: 'stop', startAtLogin: true })).toEqual({ exitBehavior: 'stop', startAtLogin: true })
  await host.desktopClient(true)
  expect(await ask('test.seen')).toEqual(expect.arrayContaining(['routines-resume', { view: 'settings' }, 'client']))
  expect(await ask('test.seen')).not.toContainEqual({ view: 'about' })
  expect(host.backgroundState()).toMatchObject({ state: 'ready', restartCount: 0 })

  // The terminal's path is sent in a message of its own that may come after "ready", hence the
  // polling.
  await vi.waitFor(async () => expect(await ask('test.path')).not.toContain('/from/an/editor'), { timeout: 10_000 })

  await ask('test.work')
  await vi.waitFor(() => expect(activeRuns).toHaveBeenLastCalledWith(2))

  await host.stop()
  expect(exits).toEqual([0])
  // "stopped" is worked out by `backgroundState` and never sent to `onStatus`, so `seen` still
  // holds only "ready". `startedAt` is null because the exit cleared the current launch.
  expect(host.backgroundState()).toMatchObject({ state: 'stopped', startedAt: null })
  expect(seen).toEqual(['ready'])
})

test('a brain that is killed starts again', async () => {
  const { options, until, children } = observe()
  await using owner = startTestOwner(options)
  await until('ready')
  children[0]?.kill()
  // The exit reports "restarting", and the second "ready" belongs to launch 2, which makes
  // `restartCount` 2 - 1 = 1.
  await until('ready', 'restarting', 'ready')
  expect(await owner.ask('test.origin')).toBe('interface')
  expect(owner.host.backgroundState()).toMatchObject({ state: 'ready', restartCount: 1 })
})

test('a brain that ends three times within half a minute is left alone until somebody asks for it', async () => {
  const { options, until } = observe()
  await using owner = startTestOwner({ ...options, env: { TEST_BRAIN: 'crash' } })
  await until('restarting', 'restarting', 'failed')
  expect(() => owner.host.requirePeer()).toThrow('brain_disconnected')
  // The first call checks and the second acts. The replacement reports "restarting" itself, and
  // the next crash adds another. With the old exit count that crash would have given "failed", so
  // this also proves that the count starts afresh.
  owner.host.requestRestart()()
  await until('restarting', 'restarting', 'failed', 'restarting', 'restarting')
})

test('a brain that was started early is taken over, and no brain outlives its owner', async () => {
  // It won't get to clean up behind itself.
  const TMPDIR = mkdtempSync(join(tmpdir(), 'killed-'))
  onTestFinished(() => rmSync(TMPDIR, { recursive: true, force: true }))
  // The owner needs a process of its own, since SIGKILL would otherwise end the test runner too.
  const owner = spawn(process.execPath, [join(import.meta.dirname, 'fixtures', 'ownerProcess.ts')], {
    env: { ...process.env, TMPDIR },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // The first output of the owner process is the process id of its brain.
  const [line] = await once(owner.stdout.setEncoding('utf8'), 'data')
  const brain = Number(line)
  expect(processAlive(brain)).toBe(true)
  owner.kill('SIGKILL')
  await vi.waitFor(() => expect(processAlive(brain)).toBe(false), { timeout: 60_000 })
})

test.each(['database_newer_than_app', 'database_unreadable'])('the reason %s is reported once and for good', async (reason) => {
  const { options, until, seen, exits } = observe()
  await using owner = startTestOwner({ ...options, env: { TEST_BRAIN: reason } })
  await until(`failed: ${reason}`)
  // The exit comes after the report. It must add no second state and no restart, which the length
  // of `seen` checks at the end.
  await vi.waitFor(() => expect(exits).toEqual([1]), { timeout: 60_000 })
  expect(() => owner.host.requestRestart()).toThrow('brain_restart_unavailable')
  expect(seen).toHaveLength(1)
})
