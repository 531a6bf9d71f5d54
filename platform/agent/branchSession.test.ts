/*
 * Branches a session file in a temporary folder three times: at an unknown record, at a known one
 * while the target is polled, and onto a target that is already there.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { unlessMissing } from '../base/systemError.ts'
import { branchSession } from './branchSession.ts'

const line = (source: string): string => `${JSON.stringify({ type: 'message', id: source, source, message: { role: 'user', content: 'x'.repeat(1000) } })}\n`

test('a session that parts from another one is there whole or not at all', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'branch-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const [from, to] = [join(folder, 'old.jsonl'), join(folder, 'new.jsonl')]
  // About 1.5 MB gives the loop below time to look while the copy is still being written.
  const earlier = Array.from({ length: 1500 }, (_, index) => line(`m${index}`)).join('')
  await writeFile(from, `${earlier}${line('here')}${line('later')}`)

  await branchSession(from, to, { before: 'unknown', renamed: new Map() })
  // The listing also rules out a leftover `new.jsonl.new`.
  expect(await readdir(folder)).toEqual(['old.jsonl'])

  let isDone = false
  const branched = branchSession(from, to, { before: 'here', renamed: new Map() }).finally(() => (isDone = true))
  while (!isDone) {
    const seen = await unlessMissing(readFile(to, 'utf8'))
    if (seen !== undefined) expect(seen.length).toBe(earlier.length)
  }
  await branched
  expect(await readFile(to, 'utf8')).toBe(earlier)

  // A fresh branch before `m1` would hold `m0` alone, so the unchanged text shows that nothing was
  // written over.
  await branchSession(from, to, { before: 'm1', renamed: new Map() })
  expect(await readFile(to, 'utf8'), 'one that has gone on').toBe(earlier)
})
