/*
 * Runs the write check against a real temporary folder, once where it succeeds and once where it
 * can't.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { dataFolderFault } from './dataFolderFault.ts'

test('a folder that takes data has no fault and shows no trace of the question; a file in its place has one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'fault-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  expect(await dataFolderFault(folder)).toBeUndefined()
  // The probe file must be gone again after a success.
  expect(readdirSync(folder)).toEqual([])
  writeFileSync(join(folder, 'file'), '')
  // Nothing can be created below a plain file, and as that is no full disk, the other code is
  // given.
  expect(await dataFolderFault(join(folder, 'file'))).toBe('data_folder_unwritable')
})
