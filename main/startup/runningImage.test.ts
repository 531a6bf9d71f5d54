/*
 * Tries the image lookup with real folders, because it resolves both paths on disk.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { runningImage } from './runningImage.ts'

test('a program that an image has started takes that image for its own only when it lies in there', () => {
  const folder = mkdtempSync(join(tmpdir(), 'image-'))
  // The name mount2 begins with mount, so a bare comparison of text would wrongly take it for
  // inside.
  const [mount, elsewhere] = ['mount', 'mount2'].map((name) => join(folder, name, 'app'))
  // Without these folders resolving would fail, and every answer would be undefined.
  for (const path of [mount, elsewhere]) mkdirSync(path ?? '', { recursive: true })
  const env = { APPIMAGE: '/home/ann/editor', APPDIR: join(folder, 'mount') }
  expect(runningImage(env, mount ?? '')).toBe('/home/ann/editor')
  expect(runningImage(env, elsewhere ?? '')).toBeUndefined()
  expect(runningImage({ APPIMAGE: '/home/ann/editor' }, mount ?? '')).toBeUndefined()
  rmSync(folder, { recursive: true })
})
