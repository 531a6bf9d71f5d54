/*
 * Runs real login shells with a temporary folder as their home. Each test writes the start-up file
 * that bash reads there, then checks the PATH or error that comes back; marker files show how far
 * a script got.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { loginShellPath } from './loginShellPath.ts'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'shell-'))
})
afterEach(() => rmSync(home, { recursive: true, force: true, maxRetries: 5 }))

describe.runIf(process.platform !== 'win32')('a login shell', () => {
  /** Its start-up files run as the person wrote them. */
  const read = (profile: string, signal = new AbortController().signal, patienceMs?: number) => {
    writeFileSync(join(home, '.profile'), profile)
    return loginShellPath('/bin/bash', { HOME: home }, signal, patienceMs)
  }

  test('may print as much as it likes and leave programs behind', async () => {
    // The sleep inherits the output and holds it open, so the answer must come from the end mark
    // and the shell's exit.
    expect(await read('head -c 1000000 /dev/zero; sleep 5 & PATH=/one:/two')).toBe('/one:/two')
  })

  test('that nobody waits for any more still ends by itself', async () => {
    const [begun, go, done] = ['begun', 'go', 'done'].map((name) => join(home, name)) as [string, string, string]
    const stop = new AbortController()
    const reading = read(`touch ${begun}; until [ -e ${go} ]; do sleep 0.05; done; echo on; touch ${done}`, stop.signal)
    await vi.waitFor(() => expect(existsSync(begun)).toBe(true), { timeout: 20_000 })
    stop.abort(new Error('Enough'))
    await expect(reading).rejects.toThrow('Enough')
    // Only now can the start-up file go on, so the last marker proves that the shell outlived the
    // abort.
    writeFileSync(go, '')
    await vi.waitFor(() => expect(existsSync(done)).toBe(true), { timeout: 20_000 })
  })

  test('that takes far too long is ended, and whatever runs then can clean up behind itself', async () => {
    const lock = join(home, 'lock')
    writeFileSync(join(home, 'slow'), `trap 'rm "${lock}"; touch "${lock}.gone"' EXIT\ntouch "${lock}"\nsleep 60`)
    await expect(read(`bash "${home}/slow"`, undefined, 2_000)).rejects.toThrow('The shell takes too long')
    // Four seconds is less than the five between SIGHUP and SIGKILL, so the trap must have run on
    // the hang-up.
    await vi.waitFor(() => expect(existsSync(`${lock}.gone`)).toBe(true), { timeout: 4_000 })
  })
})
