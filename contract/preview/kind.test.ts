/*
 * Pins how previewKind treats letter case, several dots, a leading dot and names that are nothing
 * but a word, such as "log".
 */
import { expect, test } from 'vitest'

import { previewKind } from './kind.ts'

test.each([
  ['PHOTO.JPG', 'image'],
  ['Clip.MP4', 'video'],
  ['song.ogg', 'audio'],
  ['Letter.Docx', 'docx'],
  ['notes.backup.md', 'markdown'],
  ['.mp4', 'video'],
  ['log', 'code'],
  ['mp4', undefined],
  ['site.tar.gz', undefined],
  ['README', undefined],
  ['report.', undefined],
  ['old.doc', undefined],
])('%s is shown as %s', (name, kind) => {
  expect(previewKind(name)).toBe(kind)
})
