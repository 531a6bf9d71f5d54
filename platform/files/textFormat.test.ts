/*
 * Checks that decodeText recognises an encoding and that encodeText gives back the very same
 * bytes, byte order mark included, and that both refuse what they can't represent.
 */
import { expect, test } from 'vitest'

import { decodeText, encodeText } from './textFormat.ts'

test.each([
  ['utf-8', Buffer.from('café 你好 😀\r\n')],
  ['utf-8', Buffer.from('\uFEFF你好')],
  ['utf-16le', Buffer.from('\uFEFF你好 a', 'utf16le')],
  ['utf-16be', Buffer.from('\uFEFF你好 a', 'utf16le').swap16()],
  ['gb18030', Buffer.from([0xc4, 0xe3, 0xba, 0xc3, 0x0a])],
  ['gb18030', Buffer.from([0xc4, 0xe3, 0x94, 0x39, 0xfc, 0x36, 0x81, 0x30, 0x81, 0x30])],
  ['windows-1252', Buffer.from('café\n', 'latin1')],
])('a text in %s is written back byte for byte', (encoding, bytes) => {
  const read = decodeText(bytes)
  expect(read?.format.encoding).toBe(encoding)
  expect(read && encodeText(read.text, read.format)).toEqual(bytes)
})

test('a binary file is no text, and a character without a place is refused', () => {
  // There is no byte order mark, so the zero bytes decide; UTF-16 is recognised by its mark alone.
  expect(decodeText(Buffer.from('GIF\0\0'))).toBeUndefined()
  expect(() => encodeText('你', { encoding: 'windows-1252', isMarked: false })).toThrow('has no')
})
