/*
 * Runs a Bot against a scripted model server and checks that the files its turns changed can be
 * brought back. run plays a list of tool calls as one turn, and restore goes the way a page does:
 * it finds the run's checkpoint, reads its items and version, then asks for some or all of them.
 * The tests compare the answers with what is really on disk. Before each test a new bot is
 * started, and allowAll hands out its store and checkpoint service for tests that need to reach
 * behind the client.
 */
import { chmod, mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import type { FileRestore } from '#contract/changes/checkpoint.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import type { Store } from '#store/store.ts'

import { lastText } from '../../../../test/modelServer.ts'
import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { noLeave } from '../../tools/wants.ts'
import { services } from './index.ts'

let bot: TestBot
let home: string
let store: Store
let checkpoints: ReturnType<typeof services>
/**
 * Runs inside the brain as it starts, which is how store and checkpoints get their values before a
 * test uses them.
 */
const allowAll = defineService((brain) => {
  store = brain.store
  checkpoints = services(brain)
  // Replaces the permission check, so no call waits for a person. Relative paths are taken from
  // the Bot's home.
  runs(brain).authorize = async () => ({ allow: true, leave: { ...noLeave, path: (wanted) => realTarget(join(home, wanted)), command: async () => ({ cwd: home, rules: undefined }) } })
  return {}
}, { isFirst: true })
beforeEach(async () => {
  bot = await startTestBot({ services: { ztest: allowAll } })
  // Resolved first, because the paths that come back are compared with home as text and a link in
  // the data folder would make them differ.
  home = join(await realTarget(bot.dataDir), 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
})
afterEach(() => bot[Symbol.asyncDispose]())

const file = (name: string): string => join(home, name)
const target = () => ({ conversationKey: `dm:${bot.id}` })

/** One run in which the Bot makes these calls; gives its id. */
async function run(...calls: readonly [tool: string, input: unknown][]): Promise<string> {
  // A copy, as each request to the model takes one call off the front.
  const left = [...calls]
  bot.server.answer = (request) => {
    const [tool, input] = left.shift() ?? []
    // With no calls left the model answers in plain text, which ends the turn.
    return [tool === undefined ? lastText(request) : { tool, input }]
  }
  const { runId } = await bot.ask('Please')
  return runId ?? ''
}

/** The thread that looks at folders takes long to start on a busy computer, and commands don't wait for it. */
async function runFirstCommand(): Promise<void> {
  const runId = await run(['run_command', { command: 'touch first; rm first' }])
  await bot.brain.client.call('changes.checkpoints.forRun', { target: target(), runId })
}

async function restore(runId: string, names?: readonly string[]): Promise<Record<string, FileRestore['items'][number]>> {
  const { client } = bot.brain
  const [head] = await client.call('changes.checkpoints.forRun', { target: target(), runId })
  const { items, version } = await client.call('changes.checkpoints.get', { target: target(), id: head?.id ?? '' })
  // Without names all items are chosen; a name that matches no item is passed over silently.
  const chosen = items.filter(({ path }) => !names || names.some((name) => path === file(name)))
  const restored = await client.call('changes.checkpoints.restore', {
    target: target(), id: head?.id ?? '', requestId: crypto.randomUUID(), expectedVersion: version, itemIds: chosen.map(({ id }) => id),
  })
  // Keyed by the path below home, with 1 more cut off for the slash: home/new/b.txt becomes
  // new/b.txt.
  return Object.fromEntries(restored.items.map((item) => [items.find(({ id }) => id === item.itemId)?.path.slice(home.length + 1), item]))
}

test('all files that a turn changed come back byte for byte', async () => {
  // These bytes are not valid UTF-8, so a restore that went through UTF-8 text would damage them.
  // The diff below shows them as 你 with a carriage return.
  await writeFile(file('a.txt'), Buffer.from([0xc4, 0xe3, 0x0d, 0x0a]))
  await chmod(file('a.txt'), 0o640)
  const runId = await run(
    ['write_file', { path: 'a.txt', content: 'x\ny\n' }], ['edit_file', { path: 'a.txt', old: 'x', new: 'z' }], ['write_file', { path: 'new/b.txt', content: 'b\n' }],
  )
  const turn = await bot.brain.client.call('changes.turn', target())
  expect(turn).toMatchObject({ runId, botId: bot.id, root: home, total: 2, checkpoint: { state: 'retained' } })
  // Both calls on a.txt count as one change from start to end: its single line went, z and y came.
  // The x in between doesn't show.
  expect(turn.files).toMatchObject([
    { displayPath: 'a.txt', kind: 'modify', added: 2, removed: 1, diffAvailable: true }, { displayPath: 'new/b.txt', kind: 'add', added: 1, removed: 0 },
  ])

  const version = { ...target(), path: file('a.txt'), scope: 'turn', runId } as const
  // The Bot wrote bare line feeds, yet the new lines end in a carriage return like the file's old
  // one.
  expect((await bot.brain.client.call('changes.diff', version)).hunks).toMatchObject([{ lines: ['-你\r', '+z\r', '+y\r'] }])
  // Five lines are asked for from the second on, but the file has two, so one comes back.
  expect(await bot.brain.client.call('changes.lines', { ...version, from: 2, count: 5 })).toEqual({ lines: ['y'], total: 2 })
  // A text file has no picture to show, which differs from the next case, where the file didn't
  // exist before the turn.
  expect(await bot.brain.client.call('changes.image', { ...version, side: 'before' })).toEqual({ state: 'unsupported' })
  expect(await bot.brain.client.call('changes.image', { ...version, path: file('new/b.txt'), side: 'before' })).toEqual({ state: 'missing' })

  expect(await restore(runId)).toMatchObject({ 'a.txt': { state: 'restored' }, 'new/b.txt': { state: 'restored' } })
  expect(await readFile(file('a.txt'))).toEqual(Buffer.from([0xc4, 0xe3, 0x0d, 0x0a]))
  expect((await stat(file('a.txt'))).mode & 0o777).toBe(0o640)
  // The file the Bot added is gone, while the folder made for it stays behind, empty.
  expect(await readdir(file('new'))).toEqual([])
  expect(await bot.brain.client.call('changes.turn', { runId })).toMatchObject({ files: [], total: 0, restoredCount: 2 })
})

test('what the person changed since is left alone and told, and what is replaced is kept', async () => {
  await writeFile(file('a'), 'a')
  await writeFile(file('b'), 'b')
  const runId = await run(['write_file', { path: 'a', content: 'a by the Bot' }], ['write_file', { path: 'b', content: 'b by the Bot' }])
  // Written after the run, so a no longer holds what the Bot left there and must not be replaced.
  await writeFile(file('a'), 'a by the person')
  expect(await restore(runId)).toMatchObject({ a: { state: 'conflict', reason: 'file_changed' }, b: { state: 'restored' } })
  expect([await readFile(file('a'), 'utf8'), await readFile(file('b'), 'utf8')]).toEqual(['a by the person', 'b'])
  const [head] = await bot.brain.client.call('changes.checkpoints.forRun', { target: target(), runId })
  const { items: [made] } = await bot.brain.client.call('changes.checkpoints.restores', { target: target(), id: head?.id ?? '' })
  // One conflict is enough to mark the whole restore so, although b came back.
  expect(made?.state).toBe('conflict')
  // The Bot's version of b was replaced, and a copy of it lies in the recovery folder.
  expect(await readFile(join(made?.recoveryPath ?? '', 'b'), 'utf8')).toBe('b by the Bot')
})

test('what a command wrote, moved and removed comes back too', async () => {
  await runFirstCommand()
  for (const name of ['a', 'b', 'c']) await writeFile(file(name), name)
  // a is changed first by a tool and then by a command, so it must go back past both. The move
  // counts as two changes: b returns and d disappears.
  const runId = await run(['write_file', { path: 'a', content: 'by the Bot' }], ['run_command', { command: 'echo more >> a; mv b d; rm c; mkdir e; echo > e/f' }])
  const restored = { state: 'restored' }
  expect(await restore(runId)).toMatchObject({ a: restored, b: restored, c: restored, d: restored, 'e/f': restored })
  for (const name of ['a', 'b', 'c']) expect(await readFile(file(name), 'utf8')).toBe(name)
  // d is gone, and e remains as an empty folder after e/f was removed.
  expect((await readdir(home)).sort()).toEqual(['a', 'b', 'c', 'e'])
})

test('a file comes back that a tool changed while the changes of a command before it were still being recorded', async () => {
  await runFirstCommand()
  // What lies deepest is recorded last.
  const deep = 'far/below/a'
  await mkdir(file('far/below'), { recursive: true })
  await writeFile(file(deep), 'a')
  // The 400 files give the recording enough to do that the next call is likely to start before it
  // is finished. The version to come back is a, not the b that the command left in between.
  const runId = await run(['run_command', { command: `echo b > ${deep}; for i in {1..400}; do echo $i > $i; done` }], ['write_file', { path: deep, content: 'c' }])
  expect(await restore(runId, [deep])).toMatchObject({ [deep]: { state: 'restored' } })
  expect(await readFile(file(deep), 'utf8')).toBe('a')
})

test('a version that was damaged since takes no file\'s place', async () => {
  for (const name of ['a', 'b']) await writeFile(file(name), `${name} of the person`)
  const runId = await run(['write_file', { path: 'a', content: 'by the Bot' }], ['write_file', { path: 'b', content: 'by the Bot' }])
  const folder = join(bot.dataDir, 'bots', bot.id, 'versions', runId)
  // Versions are found by their content here, and only the one kept for a is altered.
  for (const name of await readdir(folder)) {
    if ((await readFile(join(folder, name), 'utf8')) === 'a of the person') await writeFile(join(folder, name), 'a of nobody')
  }
  // The damaged version is refused for a alone; the file keeps the Bot's text, and b is restored
  // as usual.
  expect(await restore(runId)).toMatchObject({ a: { state: 'conflict' }, b: { state: 'restored' } })
  expect([await readFile(file('a'), 'utf8'), await readFile(file('b'), 'utf8')]).toEqual(['by the Bot', 'b of the person'])
})

test('a restore that was cut off is found out about and taken up again', async () => {
  for (const name of ['a', 'b', 'c']) await writeFile(file(name), name)
  const runId = await run(...['a', 'b', 'c'].map((name): [string, unknown] => ['write_file', { path: name, content: 'by the Bot' }]))
  const { client } = bot.brain
  const [head] = await client.call('changes.checkpoints.forRun', { target: target(), runId })
  const checkpoint = await client.call('changes.checkpoints.get', { target: target(), id: head?.id ?? '' })
  // As a crash leaves it: recorded, with one file replaced that nobody could note any more.
  const id = crypto.randomUUID()
  const at = new Date().toISOString()
  // Every item is still pending on record, including b, whose file is put back by hand below.
  const items = checkpoint.items.map((item) => ({ itemId: item.id, state: 'pending' as const }))
  store.fileCheckpoints.intent({ id, checkpointId: checkpoint.id, state: 'running', recoveryPath: join(bot.dataDir, 'kept'), createdAt: at, updatedAt: at, items })
  await writeFile(file('b'), 'b')

  const recovered = await client.call('changes.checkpoints.recover', { target: target(), restoreId: id })
  // b already holds its old content, so recovery counts it as restored although the record said
  // pending. The other two stay open.
  expect([recovered.state, recovered.items.filter(({ state }) => state === 'restored').length]).toEqual(['interrupted', 1])
  // Recovering only finds out how things stand; a is replaced by the resume that follows.
  expect(await readFile(file('a'), 'utf8')).toBe('by the Bot')
  expect(await client.call('changes.checkpoints.resume', { target: target(), restoreId: id })).toMatchObject({ state: 'done' })
  for (const name of ['a', 'b', 'c']) expect(await readFile(file(name), 'utf8')).toBe(name)
})

test('old versions are let go of, those of today stay', async () => {
  const [old, recent] = [await run(['write_file', { path: 'a', content: 'a' }]), await run(['write_file', { path: 'b', content: 'b' }])]
  await bot.brain.client.call('changes.checkpoints.forRun', { target: target(), runId: old })
  // 31 days back, while the second run keeps its own time of today.
  const past = new Date(Date.now() - 31 * 24 * 3_600_000).toISOString()
  // Both tables carry a date for the run, so both are moved into the past.
  for (const table of ['run_file_changes', 'file_checkpoints']) store.database.run(`UPDATE ${table} SET created_at = ? WHERE run_id = ?`, past, old)
  // The work advances only as the loop asks for the next step, so it has to be run to its end.
  for await (const _ of checkpoints.letGo()) { /* step by step */ }
  expect(await readdir(join(bot.dataDir, 'bots', bot.id, 'versions'))).toEqual([recent])
  // The newer run comes first. The old checkpoint is still listed, as expired, though its versions
  // are gone from disk.
  expect(await bot.brain.client.call('changes.checkpoints.list', { target: target() })).toMatchObject({ items: [{ state: 'available' }, { state: 'expired' }] })
})

test('what a command in the background changes comes back, as long as its run goes on; later it is only named', async () => {
  await runFirstCommand()
  await writeFile(file('a'), 'a')
  const { client } = bot.brain
  // Listens before the command starts, so that its end can't be missed.
  const ended = new Promise<void>((resolve) => client.on('backgroundCommands.changed', ({ status }) => status === 'exited' && resolve()))
  // The command works in two halves. It writes b and early, then waits for a file named go before
  // it writes c and late.
  const line = 'echo b > a; echo > early; until [ -e go ]; do sleep 0.02; done; rm go; echo c > a; echo > late'
  // The second command holds the run open until early exists, so the first half falls within the
  // run and the second after it.
  const runId = await run(['background_command', { command: line }], ['run_command', { command: 'until [ -e early ]; do sleep 0.02; done' }])
  expect(await restore(runId)).toMatchObject({ a: { state: 'restored' }, early: { state: 'restored' } })
  expect(await readFile(file('a'), 'utf8')).toBe('a')

  // Lets the background command go on, now that its run has ended and been restored.
  await writeFile(file('go'), '')
  await ended
  const files = async () => (await client.call('changes.turn', { runId })).files.map(({ displayPath, kind }) => `${kind} ${displayPath}`)
  // The kind is command and not add, as the change came after the run. It is polled for because
  // the record may follow the command's end a little later.
  await expect.poll(files).toContain('command late')
})
