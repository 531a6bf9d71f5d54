/*
 * Tests previews from end to end: a Bot writes a file with its tool, and the client then asks for
 * it by run id and path. All tests share one Bot and one home folder, so each uses file names of
 * its own. Most of them change the file on disk afterwards to get the content they need, because a
 * file can be previewed only if a run wrote it.
 */
import { mkdir, rename, symlink, truncate, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test } from 'vitest'

import { realTarget } from '#platform/base/realTarget.ts'
import { workbook } from '#platform/office/exampleDocument.ts'

import { lastText } from '../../../../test/modelServer.ts'
import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { noLeave } from '../../tools/wants.ts'

let bot: TestBot
let home: string
const allowAll = defineService((brain) => {
  // Allows every tool call without asking and resolves paths from the Bot's home, so `notes.md`
  // becomes a file in there.
  runs(brain).authorize = async () => ({ allow: true, leave: { ...noLeave, path: (wanted) => realTarget(join(home, wanted)) } })
  return {}
}, { isFirst: true })
beforeAll(async () => {
  bot = await startTestBot({ services: { ztest: allowAll } })
  home = join(await realTarget(bot.dataDir), 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
})
afterAll(() => bot[Symbol.asyncDispose]())

/** A file that the Bot writes, as a page names it. */
async function written(name: string, content: string): Promise<{ runId: string; path: string }> {
  let isDone = false
  // The first answer makes the Bot call its tool. The next only repeats the last text, without
  // another call, so the run can end.
  bot.server.answer = (request) => {
    const piece = isDone ? lastText(request) : { tool: 'write_file', input: { path: name, content } }
    isDone = true
    return [piece]
  }
  const { runId } = await bot.ask('Please')
  return { runId: runId ?? '', path: join(home, name) }
}

const read = (source: { runId: string; path: string }, expectedRevision?: string) =>
  bot.brain.client.call('preview.read', { ...source, requestId: crypto.randomUUID(), ...(expectedRevision && { expectedRevision }) })

test('a file that a Bot wrote is read as it is now, and a changed one only when it is asked for anew', async () => {
  const source = await written('notes.md', '# 你好\n')
  const first = await read(source)
  expect(first).toMatchObject({ kind: 'markdown', text: '# 你好\n' })
  // An unchanged file keeps its revision, and the whole answer is the same again.
  expect(await read(source, first.revision)).toEqual(first)
  await writeFile(source.path, '# Later\n')
  await expect(read(source, first.revision)).rejects.toThrow('preview_changed')
  expect(await read(source)).toMatchObject({ text: '# Later\n' })
  await rename(source.path, `${source.path}.old`)
  await expect(read(source)).rejects.toThrow('preview_missing')
  // What stands in its place now may be a link to anywhere.
  await writeFile(join(bot.dataDir, 'secret'), 'secret')
  await symlink(join(bot.dataDir, 'secret'), source.path)
  await expect(read(source)).rejects.toThrow('preview_missing')
  // The content is still the Bot's, but no run wrote a file under this name.
  await expect(read({ ...source, path: join(home, 'notes.md.old') })).rejects.toThrow('preview_missing')
})

test('what can not be shown says why', async () => {
  const text = await written('log.txt', 'x')
  // Not valid UTF-8: 0xc4 opens a sequence of two bytes, and 0xe3 can't continue it.
  await writeFile(text.path, Buffer.from([0xc4, 0xe3]))
  await expect(read(text)).rejects.toThrow('preview_encoding')
  // One byte more than 50 MiB. The invalid bytes are still at the start, so this also shows that
  // the size is checked before the text is decoded.
  await truncate(text.path, 50 * 1024 * 1024 + 1)
  await expect(read(text)).rejects.toThrow('preview_limit')
  await expect(read(await written('archive.zip', 'x'))).rejects.toThrow('preview_unsupported')
})

test('a program that a Bot wrote is shown in its folder, also behind a harmless name', async () => {
  const program = await written('run.sh', 'rm -rf ~\n')
  const { client } = bot.brain
  // Only what is revealed is answered by this desktop.
  expect(await client.call('preview.open', program)).toEqual({ ok: true })
  const letter = await written('letter.txt', 'Hello')
  await expect(client.call('preview.open', letter)).rejects.toThrow()
  await rename(letter.path, `${letter.path}.old`)
  // The name still ends in .txt but now leads to the script. That the call succeeds shows that the
  // target of the link decides, not the name.
  await symlink(program.path, letter.path)
  expect(await client.call('preview.open', letter)).toEqual({ ok: true })
})

test('what is written in a workbook is read part by part, as long as it is the same one', async () => {
  const source = await written('budget.xlsx', 'x')
  // The Bot's plain 'x' only ties the path to a run; the real workbook then takes its place.
  await writeFile(source.path, workbook({ Plan: [['a'], ['b', '=A1*2'], ['c']], 'Next year': [] }))
  const ask = (part: { sheet?: number; offset?: number; limit?: number; expectedRevision?: string }) =>
    bot.brain.client.call('office.preview', { ...source, requestId: crypto.randomUUID(), ...part })
  // Skips the first row and takes one, so only the second of three comes back, while `total` still
  // counts all. The 42 is the value stored in the file: it can't be worked out from A1, which
  // holds 'a'.
  const { revision, ...page } = await ask({ offset: 1, limit: 1 })
  expect(page).toEqual({
    format: 'xlsx', content: { kind: 'xlsx', sheets: [{ name: 'Plan', rows: [['b', { formula: 'A1*2', cachedValue: 42 }]] }] },
    total: 3, truncated: false, warnings: [], sheetNames: ['Plan', 'Next year'], sheetIndex: 0,
  })
  expect(await ask({ sheet: 1, expectedRevision: revision })).toMatchObject({ total: 0, sheetIndex: 1 })
  await writeFile(source.path, workbook({ Plan: [] }))
  await expect(ask({ expectedRevision: revision })).rejects.toThrow('office_changed')
})

test('a long text travels compressed, and in parts where it still is long', async () => {
  const source = await written('long.log', 'x')
  // The multiplication scatters the digits so that they compress badly, and the result stays
  // longer than one part.
  const text = Array.from({ length: 400_000 }, (_, index) => `${Math.imul(index, 2_654_435_761)} 行\n`).join('')
  await writeFile(source.path, text)
  const requestId = crypto.randomUUID()
  const { client } = bot.brain
  const { packed, data = '', length = 0 } = await client.call('preview.read', { ...source, requestId })
  expect(packed).toBe(true)
  // The first part sets the step. If the whole were two and a half parts long, two places would be
  // left, at one and at two part lengths.
  const places = Array.from({ length: Math.ceil(length / data.length) - 1 }, (_, index) => (index + 1) * data.length)
  // Asked for all at once, which works because each request names its own place.
  const parts = await Promise.all(places.map((from) => client.call('preview.readOn', { requestId, from })))
  expect(parts.length).toBeGreaterThan(0)
  // The parts are slices of one base64 text, so they are joined before decoding. Comparing to a
  // boolean keeps the long text out of a failure message.
  expect(gunzipSync(Buffer.from([data, ...parts.map(({ part }) => part)].join(''), 'base64')).toString() === text).toBe(true)
  // The file was let go with its last part, so not even its beginning can be had again.
  await expect(client.call('preview.readOn', { requestId, from: 0 })).rejects.toThrow('preview_failed')
})
