/*
 * Runs the manager of desktop entries on a temporary configuration folder, with real files that
 * the tests read, overwrite and replace between calls. What the manager answers must therefore
 * come from the disk, not from what it did before.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { AutostartManager } from './autostartManager.ts'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'login-'))
})
afterEach(() => rmSync(home, { recursive: true, force: true }))

const signal = new AbortController().signal
/**
 * Managers made here share one configuration folder and differ only in the data folder, hence in
 * the entry's name.
 */
const managerOf = (dataDir: string) => new AutostartManager({ dataDir, executable: '/opt/vesk bot', env: { XDG_CONFIG_HOME: home } })
const entries = (): string[] => readdirSync(join(home, 'autostart')).map((name) => join(home, 'autostart', name))

test('each data folder has an entry of its own, which the desktop may switch off and which is written anew', async () => {
  const manager = managerOf('/data')
  expect(await manager.query()).toMatchObject({ kind: 'xdg-autostart', available: true, registered: false, enabled: false })
  await manager.register(signal)
  expect(await manager.query()).toMatchObject({ registered: true, enabled: true, reason: 'available' })
  expect(await managerOf('/other').query()).toMatchObject({ registered: false })
  const [entry = ''] = entries()
  expect(readFileSync(entry, 'utf8')).toContain('Exec="/opt/vesk bot" "--veskbot-background"\n')

  // The odd spacing and the capital letter must still count as switched off, while the entry
  // itself stays registered.
  writeFileSync(entry, '[Desktop Entry]\nHidden = True\n')
  expect(await manager.query()).toMatchObject({ registered: true, enabled: false })
  await manager.register(signal)
  expect(await manager.query()).toMatchObject({ enabled: true })
  await manager.disableLogin(signal)
  expect(entries()).toEqual([])
})

test('an entry that leads elsewhere is not trusted', async () => {
  const manager = managerOf('/data')
  await manager.register(signal)
  const [entry = ''] = entries()
  rmSync(entry)
  // The link is there but is no plain file, so the answer is unknown instead of "not registered".
  symlinkSync('/dev/null', entry)
  expect(await manager.query()).toMatchObject({ available: false, registered: null, reason: 'query_failed' })
})
