/*
 * Writes each content to a file of its own and reads it back through readLines, to check where a
 * read stops, where the next one goes on, and how bytes become text.
 */
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

import { readLines } from './readLines.ts'

async function read(content: string | Buffer, offset = 0, limit = 2000) {
  const folder = await mkdtemp(join(tmpdir(), 'lines-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const file = join(folder, 'file')
  await writeFile(file, content)
  await using handle = await open(file)
  return await readLines(handle, { offset, limit, signal: new AbortController().signal })
}

// next appears only when something follows the last line given: "a\nb\n" ends with its second
// line, while "a\nb\nc" goes on at 2. An offset behind the end gives an empty text.
test.each([
  ['', 0, 5, '', undefined],
  ['a\nb', 0, 2, 'a\nb', undefined],
  ['a\nb\n', 0, 2, 'a\nb\n', undefined],
  ['a\nb\nc', 0, 2, 'a\nb\n', 2],
  ['a\nb\nc', 2, 2, 'c', undefined],
  ['a\nb', 9, 2, '', undefined],
])('of %j, from line %i on, %i lines are %j', async (content, offset, limit, text, next) => {
  expect(await read(content, offset, limit)).toEqual({ type: 'text', size: content.length, text, ...(next !== undefined && { next }) })
})

test('a long text is cut between lines, and read on gives all of it', async () => {
  // About 917,000 characters, so each read stops at 256 KiB after some 860 lines, long before the
  // limit of 2000.
  const content = Array.from({ length: 3000 }, (_, index) => `${index} ${'x'.repeat(300)}\n`).join('')
  let all = ''
  let offset: number | undefined = 0
  while (offset !== undefined) {
    const { text, next } = await read(content, offset)
    expect(text.length).toBeLessThanOrEqual(256 * 1024)
    all += text
    offset = next
  }
  expect(all).toBe(content)
})

test('a line without end and a binary file are told as what they are', async () => {
  const { text, next } = await read('x'.repeat(1_000_000))
  expect([text.length < 263_000, text.includes('left out'), next]).toEqual([true, true, 1])
  expect(await read('GIF\0\0')).toEqual({ type: 'binary', size: 5, text: '' })
})

test('a text of another system or encoding reads as any other', async () => {
  expect((await read('a\r\nb\r\n')).text).toBe('a\nb\n')
  expect((await read(Buffer.from('\uFEFF你\r\n好', 'utf16le'))).text).toBe('你\n好')
  // The first of the three bytes of 你 is the last one of a 64 KiB chunk, so the decoder must keep
  // it until the next chunk comes.
  expect((await read(Buffer.concat([Buffer.from('x'.repeat(65_535)), Buffer.from('你')]))).text.at(-1)).toBe('你')
})
