/*
 * Tests the login code with real files and a real shell, inside a temporary home that is made
 * before each test and removed after it. The first group covers reading and caching the shell's
 * PATH, the second the login item: its files on Linux and macOS, and the order in which LoginItem
 * publishes.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { autostartFile } from './autostartFile.ts'
import { LoginItem } from './loginItem.ts'
import { loginItemStore } from './loginItemStore.ts'
import { readCachedLoginShellPath, readLoginShellPath, writeCachedLoginShellPath } from './loginShellPath.ts'

const logger = { info() {}, warn() {}, error() {} }
let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'login-'))
})
afterEach(() => rmSync(home, { recursive: true, force: true }))

describe.runIf(process.platform !== 'win32')('the login shell’s PATH', () => {
  /** Its start-up files run as the person wrote them. */
  const readWith = (profile: string) => {
    writeFileSync(join(home, '.profile'), profile)
    // `shellFor` doesn't accept fish, so this runs /bin/bash, which finds `.profile` as the only
    // start-up file in this home.
    return readLoginShellPath('linux', { HOME: home, SHELL: '/bin/fish' }, new AbortController().signal)
  }

  test('holds the folders that are there, each once and in order', async () => {
    const [one, two] = ['one', 'two'].map((name) => join(home, name))
    for (const folder of [one!, two!]) mkdirSync(folder)
    // Six entries go in. The second `two` falls to the Set, `relative` and the empty one to
    // `isUsable`, and `gone` to the folder check. What the profile echoes must not end up in the
    // result either.
    expect(await readWith(`echo hello\nPATH="${two}:relative::${one}:${home}/gone:${two}"`)).toEqual([two, one])
  })

  test('owes nothing to what started the application', async () => {
    writeFileSync(join(home, '.profile'), 'PATH="$PATH:$EXTRA"')
    const env = { HOME: home, SHELL: '/bin/bash', PATH: home, EXTRA: home }
    // PATH and EXTRA both name `home`, so if either reached the shell, the profile would put it
    // into the result.
    expect(await readLoginShellPath('linux', env, new AbortController().signal)).not.toContain(home)
  })

  test('is given up when the shell fails', async () => {
    expect(await readWith('exit 3')).toBeUndefined()
  })

  test('is remembered, as far as its folders still exist', async () => {
    expect(readCachedLoginShellPath(home, 'linux')).toEqual([])
    await writeCachedLoginShellPath(home, [home, join(home, 'gone'), 'relative'])
    expect(readCachedLoginShellPath(home, 'linux')).toEqual([home])
    // One more than MAX_ENTRIES: the list is refused as a whole, not cut to 256, though each entry
    // is a folder.
    await writeCachedLoginShellPath(home, Array.from({ length: 257 }, () => home))
    expect(readCachedLoginShellPath(home, 'linux')).toEqual([])
  })
})

describe('starting at login', () => {
  test('is a file that the desktop reads', async () => {
    const store = loginItemStore('linux', '/opt/vesk bot/run', { XDG_CONFIG_HOME: home })
    const file = join(home, 'autostart', 'vesk-bot.desktop')
    expect(await store.get()).toBe(false)
    await store.set(true)
    expect(await store.get()).toBe(true)
    // Each line follows one that enables the entry, and still turns it off. The second also shows
    // that case, tabs and trailing blanks don't matter.
    for (const line of ['Hidden=true', 'X-GNOME-Autostart-enabled \t= FALSE ']) {
      writeFileSync(file, `${autostartFile('/run')}${line}\n`)
      expect(await store.get()).toBe(false)
    }
    // The entry counts as off, but `set` writes the whole file anew, so the disabling line is
    // gone.
    await store.set(true)
    expect(readFileSync(file, 'utf8')).toContain('Exec="/opt/vesk bot/run"\n')
    await store.set(false)
    expect(existsSync(file)).toBe(false)
  })

  test('is a launch agent on a Mac', async () => {
    const store = loginItemStore('darwin', '/Applications/A & B/run', { HOME: home })
    expect(await store.get()).toBe(false)
    await store.set(true)
    expect(await store.get()).toBe(true)
    const [name = ''] = readdirSync(join(home, 'Library', 'LaunchAgents'))
    expect(readFileSync(join(home, 'Library', 'LaunchAgents', name), 'utf8')).toContain('<array><string>/Applications/A &amp; B/run</string></array>')
    await store.set(false)
    expect(await store.get()).toBe(false)
  })

  test('survives any name of the program', () => {
    // `$` and `"` get a backslash for the command, which is doubled for the file; `%` only becomes
    // `%%`.
    expect(autostartFile('/a$b%c"d')).toContain(String.raw`Exec="/a\\$b%%c\\"d"`)
    expect(() => autostartFile('/a\nb')).toThrow('Invalid autostart argument')
  })

  test('is told as the system holds it, and only for the newest wish', async () => {
    const publish = vi.fn()
    const item = new LoginItem(loginItemStore('linux', '/run', { XDG_CONFIG_HOME: home }), logger, publish)
    // Both requests are numbered before the first one runs. Number 1 is thus outdated when it
    // settles, and only number 2 publishes.
    await Promise.all([item.request(true), item.request(false)])
    expect(publish.mock.calls).toEqual([[false]])
    // Nothing is pending now, so `apply` repeats the state that was found last.
    item.apply()
    expect(publish).toHaveBeenCalledTimes(2)
  })

  test('that the system refuses is no success', async () => {
    const publish = vi.fn()
    const item = new LoginItem({ get: async () => false, set: () => Promise.reject(new Error('read only')) }, logger, publish)
    await expect(item.request(true)).rejects.toThrow('Login item unavailable')
    // `set` fails, but the `get` after it still answers. That answer is published before the
    // request rejects for not matching the wish.
    expect(publish).toHaveBeenCalledWith(false)
  })
})
