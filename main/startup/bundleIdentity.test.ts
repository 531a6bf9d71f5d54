/*
 * Checks, on real files, that the identity follows the version and the code, and that pruning
 * spares whatever is not another build's folder. Each test gets a fresh folder, so the files of
 * one never enter the hash of the other.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { bundleIdentity } from './bundleIdentity.ts'
import { pruneCompileCache } from './compileCache.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'build-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('a build is named by its version and its code, read from the prepared hash where there is one', async () => {
  const entry = join(folder, 'entry.js')
  writeFileSync(entry, '1')
  // Capital letters don't match the expected form, so this file is passed over and the modules are
  // hashed.
  writeFileSync(join(folder, 'startup-bundle.sha256'), 'A'.repeat(64))
  const computed = await bundleIdentity(entry, '1.0')
  expect(computed).toMatch(/^[\da-f]{64}$/)
  expect(await bundleIdentity(entry, '1.1')).not.toBe(computed)
  writeFileSync(join(folder, 'chunk.js'), '2')
  expect(await bundleIdentity(entry, '1.0')).not.toBe(computed)

  writeFileSync(join(folder, 'startup-bundle.sha256'), `${'a'.repeat(64)}\n`)
  const prepared = await bundleIdentity(entry, '1.0')
  // The code has changed, yet the name stays: a valid prepared hash wins and the modules are not
  // read.
  writeFileSync(entry, '3')
  expect(await bundleIdentity(entry, '1.0')).toBe(prepared)
})

test('only the compiled code of other builds is removed', async () => {
  const [current, other, linked] = ['a', 'b', 'c'].map((digit) => digit.repeat(64)) as [string, string, string]
  for (const name of [current, other, 'notes']) mkdirSync(join(folder, name))
  // The link's name looks like a build's, but a link is no directory to `readdir`, so it is kept.
  symlinkSync(join(folder, 'notes'), join(folder, linked))
  expect(await pruneCompileCache(folder, current)).toBe(true)
  expect(readdirSync(folder).sort()).toEqual([current, linked, 'notes'])
  // The root itself is looked at with `lstat`, so a link to a folder is refused too.
  expect(await pruneCompileCache(join(folder, linked), current)).toBe(false)
})
