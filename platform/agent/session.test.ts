/*
 * Checks what a session keeps in its file, what it gives back when opened again, and which
 * pictures reach a model. Tests append messages, call `flush` so that the file is complete, and
 * then read the file itself or open it as a second session. Each test has a new folder, with the
 * pictures in a folder beside the session's file. A session made without a file keeps its pictures
 * in memory.
 */
import { appendFile, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import { textOf, userText, type ImagePart, type ModelMessage } from '../models/message.ts'
import type { ModelApi } from '../models/providers.ts'
import { contextOf } from './context.ts'
import { openSession, Session } from './session.ts'

let folder: string
let file: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'session-'))
  file = join(folder, 'one.jsonl')
})
afterEach(() => rm(folder, { recursive: true }))

/**
 * The same byte and size give the same data and so the same picture; another byte gives another
 * one.
 */
const image = (byte: number, size = 100): ImagePart => ({ type: 'image', mediaType: 'image/png', data: Buffer.alloc(size, byte).toString('base64') })
const showing = (...content: ImagePart[]): ModelMessage => ({ role: 'user', content })
const reader = { id: 'any', readsImages: true, provider: { api: 'openai-completions' as ModelApi, baseUrl: '' } }
/**
 * Takes the same way as a real request: first the context of the session, then the pictures put
 * into it.
 */
const sent = (session: Session, model = reader) => session.pictures.putInto(contextOf(session.entries).map(({ message }) => message), model)

test('pictures lie in files of their own, once each, and are sent from there', async () => {
  const session = await openSession(file)
  for (const part of [image(1), image(2), image(1)]) session.append({ type: 'message', message: showing(part) })
  const expected = [showing(image(1)), showing(image(2)), showing(image(1))]
  expect(await sent(session)).toEqual(expected)
  await session.flush()
  expect(await readFile(file, 'utf8')).not.toContain(image(1).data)
  // Three messages but two files, as a file is named by the digest of its picture.
  expect(await readdir(`${file}.pictures`)).toHaveLength(2)
  const reopened = await openSession(file)
  expect(await sent(reopened)).toEqual(expected)

  await rm(`${file}.pictures`, { recursive: true })
  // A picture whose file is gone becomes a note in text, and the conversation can still be sent.
  expect(await sent(reopened)).toMatchObject([{ content: [{ type: 'text' }] }, {}, {}])
})

test('a secret that the model repeats stays out of the file', async () => {
  const session = await openSession(file, (text) => text.replaceAll('s3cret', '[REDACTED]'))
  const content = [
    { type: 'thinking', text: 'It is s3cret' },
    { type: 'thinking', text: 'A plan' },
    { type: 'text', text: 'Your key is s3cret.' },
    { type: 'toolCall', id: '1', name: 'run', input: { command: ['echo', 's3cret'], limit: 5 } },
  ] as const
  session.append({ type: 'message', message: { role: 'assistant', content: [...content] } })
  await session.flush()
  expect(await readFile(file, 'utf8')).not.toContain('s3cret')
  // Only the file is redacted; the running session goes on with the original words.
  expect(session.entries).toMatchObject([{ message: { content } }])
  // The thought with the secret is missing altogether, while text and tool input, also deep inside
  // a list, are kept with the secret replaced.
  expect((await openSession(file)).entries).toMatchObject([{
    message: { content: [content[1], { text: 'Your key is [REDACTED].' }, { input: { command: ['echo', '[REDACTED]'], limit: 5 } }] },
  }])
})

test('only the latest pictures are sent, and what was sent changes once in many', async () => {
  const session = new Session()
  const left: number[] = []
  for (let count = 1; count <= 45; count++) {
    session.append({ type: 'message', message: showing(image(count)) })
    const shown = (await sent(session)).filter((message) => message.role === 'user' && message.content[0]?.type === 'image')
    left.push(count - shown.length)
  }
  // With a limit of 20 and steps of 10, the 21st picture makes 10 go at once, the 31st makes it 20
  // and the 41st 30. Index 20 below is that 21st picture.
  expect([...new Set(left)]).toEqual([0, 10, 20, 30])
  expect(left.indexOf(10)).toBe(20)

  // Together some 30 MiB against a limit of 20, in steps of 10. The 4500 bytes of the 45 small
  // pictures push the excess just over 10 MiB, so 20 MiB have to go. Only 15 MiB and a little lie
  // before the last picture, but the last one is sent regardless.
  session.append({ type: 'message', message: showing(image(1, 15 * 1024 * 1024), image(2, 15 * 1024 * 1024)) })
  expect((await sent(session)).at(-1)).toMatchObject({ content: [{ type: 'text' }, { type: 'image' }] })
})

test('a model that can\'t read a picture gets the conversation all the same', async () => {
  const session = new Session()
  session.append({ type: 'message', message: showing({ ...image(1), mediaType: 'image/gif' }, image(2)) })
  const types = async (model: typeof reader) => (await sent(session, model)).flatMap((message) => (message.role === 'user' ? message.content.map(({ type }) => type) : []))
  expect(await types(reader)).toEqual(['image', 'image'])
  expect(await types({ ...reader, readsImages: false })).toEqual(['text', 'text'])
  // The name of the model is enough, in any case of letters and with any API, and only the GIF is
  // replaced.
  expect(await types({ ...reader, id: 'google/Gemini-3' })).toEqual(['text', 'image'])
})

test('a session is read back to what its last summary leaves, past damaged lines', async () => {
  const session = await openSession(file)
  const add = (text: string): string => session.append({ type: 'message', message: userText(text), source: `record ${text}` }).id
  const long = 'x'.repeat(400_000)
  add('one')
  const summarized = add('two')
  const kept = add(`three ${long}`)
  session.append({ type: 'compaction', summary: 'A summary', firstKeptId: kept })
  add('four')
  await session.flush()
  // As a disk that loses its power leaves it.
  await appendFile(file, `\0\0\0{"type":"message"\n{"type":"message","id":"5","message":{"role":"user","content":[{"type":"text","text":"five"}]}}\n{"type":"mes`)

  const read = (opened: Session) => contextOf(opened.entries).map(({ message }) => (message.role === 'system' ? '' : textOf(message)))
  const reopened = await openSession(file)
  expect(read(reopened)).toEqual(['A summary', `three ${long}`, 'four', 'five'])
  // The summary, 'three', 'four' and 'five'. The entries before the kept one are not loaded,
  // though their sources are still known.
  expect(reopened.entries).toHaveLength(4)
  expect(reopened.sources).toContain('record two')
  expect(reopened.entries.some(({ id }) => id === summarized)).toBe(false)

  // The file still ends in a cut line, and what is appended now must be readable all the same.
  reopened.append({ type: 'message', message: userText('six') })
  await reopened.flush()
  expect(read(await openSession(file)).at(-1)).toBe('six')
  await writeFile(file, '')
  expect((await openSession(file)).entries).toEqual([])
})
