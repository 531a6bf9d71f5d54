/*
 * Exports logs from a temporary data folder through the real code, with just the save dialog and
 * the window's closing event replaced. `save` starts an export and hands back its result together
 * with a way to close the window meanwhile. The tail cutter and the zip's time format are tested
 * on their own, with exact bytes and numbers.
 */
import { spawnSync } from 'node:child_process'
import { linkSync, mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { Emitter } from '#platform/base/event.ts'
import { dosTime } from '#platform/base/zip.ts'
import { createShell } from '#platform/shell/shell.ts'

import { readLogTail } from './collectLogs.ts'
import { exportLogs } from './exportLogs.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'export-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

const zip = () => join(folder, 'saved.zip')
/**
 * Without a `snapshot` the brain is played as unreachable, so the plain cases also show that an
 * export succeeds without it. An empty `path` stands for a canceled dialog.
 */
function save({ path = zip(), snapshot }: { path?: string | undefined; snapshot?: () => Promise<unknown> } = {}) {
  const closed = new Emitter<void>()
  const shell = createShell({ name: 'Test', version: '1.2.3', packaged: false, executable: '' })
  const dialogs = { ...shell.dialogs, save: async () => path }
  const result = exportLogs({
    shell: { app: shell.app, dialogs },
    window: { onClosed: closed.event },
    dataDir: folder,
    snapshot: snapshot ?? (() => Promise.reject(new Error('no brain'))),
  })
  return { result, closeWindow: () => closed.fire() }
}
/** Somebody else's reader: our own could repeat the writer's mistakes. */
const unzip = (into: string) => spawnSync('python3', ['-m', 'zipfile', '-e', zip(), into]).status === 0
const hasReader = spawnSync('python3', ['--version']).status === 0

test.runIf(hasReader)('the newest days of all processes are saved in a zip that others can read', async () => {
  mkdirSync(join(folder, 'logs'))
  mkdirSync(join(folder, 'gui-logs'))
  // These are twenty days, 10 to 29, of which the newest fourteen, 16 to 29, are expected. The
  // folder `host-logs` is left out on purpose of the setup, and its absence must not fail the
  // export.
  for (let day = 10; day < 30; day++) writeFileSync(join(folder, 'logs', `2026-01-${day}.log`), `{"day":${day}}\n`)
  writeFileSync(join(folder, 'logs', 'notes.log'), 'private\n')
  writeFileSync(join(folder, 'gui-logs', '2026-01-01.log'), '世界\n')
  expect(await save().result).toBe('saved')

  const out = join(folder, 'out')
  expect(unzip(out)).toBe(true)
  expect(readdirSync(join(out, 'logs'))).toEqual(Array.from({ length: 14 }, (_, day) => `2026-01-${day + 16}.log`))
  expect(readdirSync(out).sort()).toEqual(['diagnostics.json', 'gui-logs', 'logs'])
  const { default: diagnostics } = await import(join(out, 'diagnostics.json'), { with: { type: 'json' } })
  expect(diagnostics).toMatchObject({ snapshotStatus: 'unavailable', runs: [], app: { version: '1.2.3' }, system: { platform: process.platform } })
})

test('a report carries no file from outside, and none is left when the person gives up', async () => {
  expect(await save({ path: '' }).result).toBe('canceled')
  // `closeWindow` is already assigned when the snapshot runs, because the export waits for the
  // dialog first. The window thus closes in the middle of gathering.
  const { result, closeWindow } = save({ snapshot: async () => closeWindow() })
  expect(await result).toBe('failed')

  mkdirSync(join(folder, 'logs'))
  writeFileSync(join(folder, 'secret'), 'secret\n')
  // The two aliases fail at different places: the symbolic link when it is opened, the hard link
  // by its link count of 2.
  for (const alias of [symlinkSync, linkSync]) {
    alias(join(folder, 'secret'), join(folder, 'logs', '2026-01-01.log'))
    expect(await save().result).toBe('failed')
    rmSync(join(folder, 'logs', '2026-01-01.log'))
  }
  expect(readdirSync(folder)).not.toContain('saved.zip')
})

/**
 * A line is exactly 100 bytes, all ASCII, so `content.length` below is also the size in bytes. The
 * long log keeps 41,943 whole lines, 4,194,300 of the 4,194,304 bytes that are read.
 */
const line = `${'x'.repeat(99)}\n`
test.each([
  ['a whole log', line, line],
  ['a log whose last line is being written', `${line}half`, `${line}[Vesk Bot log truncated: incomplete tail omitted]\n`],
  ['a long log', line.repeat(50_000), `[Vesk Bot log truncated: earlier lines omitted]\n${line.repeat(41_943)}`],
])('of %s, whole lines are kept', async (_, content, kept) => {
  const path = join(folder, 'log')
  writeFileSync(path, content)
  await using file = await open(path)
  const tail = await readLogTail(file, content.length, new AbortController().signal)
  expect(Buffer.from(tail).equals(Buffer.from(kept))).toBe(true)
})

test('a zip knows times of its own kind', () => {
  // Hours, minutes and half seconds are packed as 13 << 11 | 45 << 5 | 8, which is 0x6da8. The
  // date is years since 1980, month and day: 45 << 9 | 3 << 5 | 1, which is 0x5a61. Seconds lose
  // their odd part, so 17 is stored as 8 pairs.
  expect(dosTime(new Date(2025, 2, 1, 13, 45, 17))).toEqual({ time: 0x6da8, date: 0x5a61 })
})
