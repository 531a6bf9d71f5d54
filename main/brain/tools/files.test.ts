import { chmod, mkdir, readdir, readFile, stat, symlink, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import { realTarget } from '#platform/base/realTarget.ts'

import { lastText } from '../../../test/modelServer.ts'
import { defineService } from '../brain.ts'
import { runs } from '../engine/runs.ts'
import { startTestBot, type TestBot } from '../testBot.ts'
import { noLeave } from './wants.ts'

/**
 * Both are replaced before each test, so no file or read state carries over to the next one.
 */
let bot: TestBot
let home: string
beforeEach(async () => {
  const allowAll = defineService((brain) => {
    // Resolves against home at the time of the call, since home is only known once the Bot has
    // started. An absolute path stays as it is, a relative one lands in home.
    runs(brain).authorize = async () => ({ allow: true, leave: { ...noLeave, path: (wanted) => realTarget(resolve(home, wanted)) } })
    return {}
  }, { isFirst: true })
  bot = await startTestBot({ services: { ztest: allowAll } })
  home = join(await realTarget(bot.dataDir), 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
})
afterEach(() => bot[Symbol.asyncDispose]())

/** Lets the model make these calls, one after the other, and gives the result of the last. */
async function call(...calls: readonly [tool: string, input: unknown][]): Promise<string> {
  const left = [...calls]
  // Each model request takes the next call; once none is left, the model repeats the last text it
  // got, which is the result of the final tool.
  bot.server.answer = (request) => {
    const [tool, input] = left.shift() ?? []
    return [tool === undefined ? lastText(request) : { tool, input }]
  }
  return (await bot.ask('Please')).content
}

test('a Bot writes, changes, lists and finds files', async () => {
  // Two lines of three letters and their line ends make 8 bytes. The folder notes did not exist,
  // so writing creates it.
  expect(await call(['write_file', { path: 'notes/a.txt', content: 'one\ntwo\n' }])).toBe(`Wrote ${home}/notes/a.txt (8 bytes).`)
  expect(await call(['edit_file', { path: 'notes/a.txt', old: 'two', new: 'three' }])).toContain('-two\n+three')
  expect(await readFile(join(home, 'notes/a.txt'), 'utf8')).toBe('one\nthree\n')
  // After the edit the file holds one and three with two line ends, 10 bytes. Depth 2 is what
  // brings the file inside notes into the list.
  expect(await call(['list_dir', { depth: 2 }])).toMatch(/:\nnotes\/\nnotes\/a\.txt {2}10 {2}\d{4}-/)
  expect(await call(['find_files', { pattern: '*.txt' }])).toBe(`In ${home}:\nnotes/a.txt`)
  // Capitals in the query still find the lower-case word, and a path that names a file is reported
  // relative to its folder.
  expect(await call(['search_text', { query: 'THREE', path: 'notes/a.txt' }])).toBe(`In ${home}/notes:\na.txt\n  2: three`)
  // Writing and editing must leave no helper files beside the target.
  expect(await readdir(join(home, 'notes'))).toEqual(['a.txt'])
})

test('a file keeps its permissions, encoding, line ends and the link to it', async () => {
  // UTF-16 with a byte order mark and CRLF line ends: three traits that a plain rewrite as UTF-8
  // would lose.
  await writeFile(join(home, 'run.sh'), Buffer.from('\uFEFFone\r\ntwo\r\n', 'utf16le'))
  await chmod(join(home, 'run.sh'), 0o750)
  await symlink('run.sh', join(home, 'link'))
  // Both calls go through the link and use bare line feeds, also in the text to be replaced,
  // although the file on disk has CRLF.
  await call(['write_file', { path: 'link', content: '一\n二\n' }], ['edit_file', { path: 'link', edits: [{ old: '一\n', new: '一\n三\n' }] }])
  expect(await readFile(join(home, 'link'), 'utf16le')).toBe('\uFEFF一\r\n三\r\n二\r\n')
  // The mode is read from run.sh, the link's target, which shows that the target was rewritten in
  // place of the link.
  expect((await stat(join(home, 'run.sh'))).mode & 0o777).toBe(0o750)
})

test('what a person changes meanwhile is not written over', async () => {
  const file = join(home, 'plan.txt')
  await writeFile(file, 'old')
  // Reading first gives the Bot a known state of the file, which the person's change then makes
  // stale.
  await call(['read_file', { path: 'plan.txt' }])
  await writeFile(file, 'by the person')
  expect(await call(['write_file', { path: 'plan.txt', content: 'new' }])).toContain('Read it again')
  expect(await readFile(file, 'utf8')).toBe('by the person')
  // One read is enough for two writes: the Bot's own write counts as known content, so newer needs
  // no further read.
  await call(['read_file', { path: 'plan.txt' }], ['write_file', { path: 'plan.txt', content: 'new' }], ['write_file', { path: 'plan.txt', content: 'newer' }])
  expect(await readFile(file, 'utf8')).toBe('newer')
  // A null expectedHash does not get past an existing file.
  expect(await call(['write_file', { path: 'plan.txt', content: '', expectedHash: null }])).toContain('Read it again')
})

test('a patch changes all of its files or none', async () => {
  for (const name of ['a', 'b', 'c']) await writeFile(join(home, name), `${name}\n`)
  // The argument is the line expected in b, which really holds b. With x the second part of the
  // patch can't apply, though the first could.
  const patch = (line: string) => ['*** Begin Patch', '*** Update File: a', '-a', '+1', '*** Update File: b', '*** Move to: d/b', `-${line}`, '+2', '*** Delete File: c', '*** End Patch'].join('\n')
  expect(await call(['apply_patch', { patch: patch('x') }])).toContain('aren\'t in the file')
  // The change to a would have fitted, yet it must not be on disk once b fails.
  expect(await readFile(join(home, 'a'), 'utf8')).toBe('a\n')
  expect(await call(['apply_patch', { patch: patch('b') }])).toContain('Removed')
  expect([await readFile(join(home, 'a'), 'utf8'), await readFile(join(home, 'd/b'), 'utf8')]).toEqual(['1\n', '2\n'])
  // b has moved into d and c is deleted, so only a and d remain.
  expect((await readdir(home)).sort()).toEqual(['a', 'd'])
})

test('a Bot finds its way through code', async () => {
  await writeFile(join(home, 'a.ts'), 'export class Shop {\n  open() {}\n}\n')
  await writeFile(join(home, 'b.py'), 'shop = Shop()\ndef shopping():\n  pass\n')
  // The code tools are loaded by group before each use, as every call here is a new question to
  // the Bot.
  const load: [string, unknown] = ['tool_discover', { groups: ['code'] }]
  expect(await call(load, ['code_outline', { path: 'a.ts' }])).toBe('class Shop  1-3\n  method open  2-2')
  expect(await call(load, ['code_map', {}])).toBe(`In ${home}:\na.ts: Shop\nb.py: shopping`)
  // Case is ignored and part of a name is enough, so shopping is found too; the assignment in b.py
  // is no definition and stays out.
  expect(await call(load, ['code_symbols', { query: 'shop' }])).toBe('a.ts:1-3  class Shop\nb.py:2-3  function shopping')
  // Here case counts: shopping does not match Shop, while the line that calls Shop() does.
  expect(await call(load, ['code_navigate', { symbol: 'Shop' }])).toBe('Defined:\na.ts:1-3  class Shop\nLines with it:\na.ts:1  export class Shop {\nb.py:1  shop = Shop()')
})

test('a picture is seen as one', async () => {
  await writeFile(join(home, 'dot.png'), Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64'))
  await call(['read_file', { path: 'dot.png' }])
  // Looks at the last request to the model, since the picture shows there and not in the reply's
  // text.
  expect(JSON.stringify(bot.server.requests.at(-1)?.messages)).toMatch(/image_url|image omitted/)
})
