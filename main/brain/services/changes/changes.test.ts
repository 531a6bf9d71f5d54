import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'

import { wordDocument } from '#platform/office/exampleDocument.ts'

import { startTestBot, type TestBot } from '../../testBot.ts'

const root = join(realpathSync(tmpdir()), `changes-${crypto.randomUUID()}`)
vi.stubEnv('GIT_CONFIG_GLOBAL', join(root, 'nobody'))
vi.stubEnv('HOME', root)

let bot: TestBot
let folder: string
let target: { conversationKey: string }
let call: TestBot['brain']['client']['call']
beforeAll(async () => {
  mkdirSync(root)
  bot = await startTestBot()
  call = bot.brain.client.call.bind(bot.brain.client)
  target = { conversationKey: `dm:${bot.id}` }
  folder = join(realpathSync(bot.dataDir), 'bots', bot.id, 'home')
})
afterAll(async () => {
  await bot[Symbol.asyncDispose]()
  rmSync(root, { recursive: true, force: true })
  vi.unstubAllEnvs()
})

const plain = (...args: string[]): string =>
  execFileSync('git', ['-C', folder, '-c', 'user.name=P', '-c', 'user.email=p@example.com', ...args], { stdio: ['ignore', 'pipe', 'pipe'] }).toString()
const write = (name: string, text: string): void => writeFileSync(join(folder, name), text)
const read = (name: string): string => readFileSync(join(folder, name), 'utf8')
const numbers = (count: number): string => Array.from({ length: count }, (_, index) => `${index}\n`).join('')

beforeEach(() => {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  plain('init', '--initial-branch=main')
  write('a.txt', numbers(40))
  write('gone', 'one\n')
  plain('add', '.')
  plain('commit', '-m', 'first')
})

test('a person sees what changed, line by line, and takes back one change or a whole file', async () => {
  write('a.txt', numbers(40).replace('3\n', 'three\n').replace('30\n', ''))
  rmSync(join(folder, 'gone'))
  write('new.txt', 'x\ny')
  write('yarn.lock', 'x\n')
  plain('add', 'a.txt')
  const status = await vi.waitFor(async () => {
    const found = await call('changes.status', target)
    expect(found.statsPending).toBe(false)
    return found
  }, { timeout: 30_000 })
  expect(status.git).toMatchObject({ state: 'repo', branch: 'main', writable: true, readOnlyReason: null, subdirectory: null })
  expect(status.files).toEqual([
    { path: 'a.txt', status: 'modified', added: 1, removed: 2, binary: false, generated: false },
    { path: 'gone', status: 'deleted', added: 0, removed: 1, binary: false, generated: false },
    { path: 'new.txt', status: 'untracked', added: 2, removed: 0, binary: false, generated: false },
    { path: 'yarn.lock', status: 'untracked', added: 1, removed: 0, binary: false, generated: true },
  ])
  expect(status).toMatchObject({ total: 4, nextCursor: null, totals: { files: 4, added: 4, removed: 3 }, author: null })
  const second = await call('changes.status', { ...target, limit: 1, cursor: 'a.txt' })
  expect([second.files.map(({ path }) => path), second.nextCursor]).toEqual([['gone'], 'gone'])

  const pair = { ...target, path: 'a.txt', scope: 'uncommitted' } as const
  const { hunks } = await call('changes.diff', pair)
  expect(hunks.map(({ lines }) => lines.filter((line) => !line.startsWith(' ')))).toEqual([['-3', '+three'], ['-30']])
  expect(await call('changes.lines', { ...pair, from: 4, count: 2 })).toEqual({ lines: ['three', '4'], total: 39 })
  const [first, last] = hunks
  await call('changes.discard', { ...target, path: 'a.txt', hunk: { index: 1, digest: last!.digest } })
  expect(read('a.txt')).toBe(numbers(40).replace('3\n', 'three\n'))
  await expect(call('changes.discard', { ...target, path: 'a.txt', hunk: { index: 1, digest: last!.digest } })).rejects.toThrow('changes_stale')
  await call('changes.discard', { ...target, path: 'a.txt', hunk: { index: 0, digest: first!.digest } })
  const [whole] = (await call('changes.diff', { ...pair, path: 'new.txt' })).hunks
  await expect(call('changes.discard', { ...target, path: 'new.txt', hunk: { index: 0, digest: whole!.digest } })).rejects.toThrow('changes_hunk_unsupported')
  for (const path of ['gone', 'new.txt', 'yarn.lock']) await call('changes.discard', { ...target, path })
  expect(plain('status', '--porcelain')).toBe('')
  expect(read('gone')).toBe('one\n')
  await expect(call('changes.discard', { ...target, path: '../../../x' })).rejects.toThrow('changes_stale')
})

test('commits, branches and tags are made of what the person saw', async () => {
  write('a.txt', 'two\n')
  write('b', 'two\n')
  const request = { ...target, paths: ['b'], message: 'second' }
  await expect(call('changes.commit', request)).rejects.toThrow('changes_author_missing')
  const author = { name: 'Person', email: 'person@example.com' }
  const { commit } = await call('changes.commit', { ...request, author })
  await expect(call('changes.commit', { ...request, author })).rejects.toThrow('changes_stale')
  const { commits, hasMore } = await call('changes.log', { ...target, limit: 1 })
  expect([commits, hasMore]).toEqual([[expect.objectContaining({ oid: commit, subject: 'second', author: 'Person', files: 1 })], true])
  expect((await call('changes.log', { ...target, before: commit })).commits.map(({ subject, files }) => [subject, files])).toEqual([['first', 2]])
  expect((await call('changes.status', { ...target, commit })).files).toEqual([{ path: 'b', status: 'added', added: 1, removed: 0, binary: false, generated: false }])
  expect((await call('changes.diff', { ...target, path: 'b', scope: 'commit', commit })).hunks).toMatchObject([{ lines: ['+two'], oldLines: 0 }])

  const seen = { ...target, head: commit, branch: 'main', commit }
  await call('changes.refWrite', { ...seen, action: 'createBranch', name: 'side/one' })
  await call('changes.refWrite', { ...seen, action: 'createTag', name: 'v1' })
  await expect(call('changes.refWrite', { ...seen, action: 'createBranch', name: 'side/one' })).rejects.toThrow('changes_ref_exists')
  await expect(call('changes.refWrite', { ...seen, action: 'createBranch', name: 'side' })).rejects.toThrow('changes_ref_unavailable')
  await expect(call('changes.refWrite', { ...seen, branch: 'side/one', action: 'createTag', name: 'v2' })).rejects.toThrow('changes_stale')
  const further = join(root, crypto.randomUUID())
  plain('worktree', 'add', '-b', 'elsewhere', further)
  expect(await call('changes.refs', { ...target, kind: 'branch' })).toEqual({
    refs: [['elsewhere', true], ['main', false], ['side/one', false]].map(([name, occupied]) => ({ name, oid: commit, occupied })), next: null, writable: true,
  })
  const switching = { ...seen, action: 'switchBranch', name: 'side/one' } as const
  await expect(call('changes.refWrite', switching)).rejects.toThrow('changes_ref_dirty')
  await call('changes.discard', { ...target, path: 'a.txt' })
  await call('changes.refWrite', switching)
  expect(plain('branch', '--show-current')).toBe('side/one\n')
})

test('pushes and pulls go to a real remote, and say why when they do not', async () => {
  const origin = join(root, `${crypto.randomUUID()}.git`)
  plain('clone', '--bare', folder, origin)
  plain('remote', 'add', 'origin', origin)
  plain('commit', '--allow-empty', '-m', 'second')
  const remotes = await call('changes.remotes', target)
  expect(remotes).toMatchObject({ branch: 'main', upstream: null, writable: true, remotes: [{ name: 'origin', pushHost: null, pushSupported: true }] })
  const seen = { ...target, remote: 'origin', remoteBranch: 'main', head: remotes.head!, branch: 'main' }
  await expect(call('changes.sync', { ...seen, action: 'pull' })).rejects.toThrow('changes_remote_no_upstream')
  await call('changes.sync', { ...seen, action: 'push' })
  expect((await call('changes.remotes', target)).upstream).toEqual({ remote: 'origin', branch: 'main' })

  const other = join(root, crypto.randomUUID())
  plain('clone', origin, other)
  writeFileSync(join(other, 'theirs'), 'x\n')
  execFileSync('git', ['-C', other, 'add', '.'])
  execFileSync('git', ['-C', other, '-c', 'user.name=O', '-c', 'user.email=o@example.com', 'commit', '-qm', 'theirs'])
  execFileSync('git', ['-C', other, 'push', '-q'], { stdio: 'ignore' })
  await call('changes.sync', { ...seen, action: 'pull' })
  expect(read('theirs')).toBe('x\n')
  plain('reset', '--hard', 'HEAD~1')
  plain('commit', '--allow-empty', '-m', 'ours')
  const { head } = await call('changes.remotes', target)
  for (const action of ['push', 'pull'] as const) {
    await expect(call('changes.sync', { ...seen, head: head!, action })).rejects.toThrow('changes_remote_diverged')
  }
  write('a.txt', 'two\n')
  await expect(call('changes.sync', { ...seen, head: head!, action: 'push' })).rejects.toThrow('changes_remote_dirty')
})

test('nothing that the repository names is started, and nothing is written through its links', async () => {
  const started = join(root, crypto.randomUUID())
  mkdirSync(started)
  const program = (name: string): string => {
    const file = join(folder, '.git', `${name}.sh`)
    writeFileSync(file, `#!/bin/sh\ntouch ${started}/${name}\ncat 2>/dev/null\n`)
    chmodSync(file, 0o755)
    return file
  }
  const origin = join(folder, '.git', 'origin')
  plain('clone', '--bare', folder, origin)
  plain('remote', 'add', 'origin', origin)
  for (const key of ['core.fsmonitor', 'core.sshCommand', 'diff.external', 'diff.evil.textconv', 'filter.evil.clean', 'filter.evil.smudge', 'credential.helper']) plain('config', key, program(key))
  write('.gitattributes', '* filter=evil diff=evil\n')
  for (const place of [join(folder, '.git'), origin]) {
    for (const hook of ['pre-commit', 'commit-msg', 'post-commit', 'post-checkout', 'reference-transaction', 'pre-push', 'pre-receive', 'update', 'post-receive', 'post-index-change']) renameSync(program(hook), join(place, 'hooks', hook))
  }
  rmSync(started, { recursive: true })
  mkdirSync(started)
  write('a.txt', 'two\n')
  const author = { name: 'Person', email: 'person@example.com' }
  await call('changes.status', target)
  await call('changes.diff', { ...target, path: 'a.txt', scope: 'uncommitted' })
  const { commit } = await call('changes.commit', { ...target, paths: ['a.txt', '.gitattributes'], message: 'second', author })
  const seen = { ...target, head: commit, branch: 'main' }
  await call('changes.refWrite', { ...seen, action: 'createBranch', name: 'side', commit })
  await call('changes.refWrite', { ...seen, action: 'switchBranch', name: 'side', commit })
  await call('changes.sync', { ...seen, branch: 'side', action: 'push', remote: 'origin', remoteBranch: 'side' })
  write('a.txt', 'three\n')
  await call('changes.discard', { ...target, path: 'a.txt' })
  expect([read('a.txt'), readdirSync(started)]).toEqual(['two\n', []])

  const outside = join(root, 'outside')
  rmSync(join(folder, '.git', 'logs', 'HEAD'))
  symlinkSync(outside, join(folder, '.git', 'logs', 'HEAD'))
  write('a.txt', 'three\n')
  await expect(call('changes.commit', { ...target, paths: ['a.txt'], message: 'third', author })).rejects.toThrow('changes_write_failed')
  expect((await call('changes.status', target)).git).toMatchObject({ writable: false, readOnlyReason: 'repo_layout' })
  expect(existsSync(outside)).toBe(false)
})

test('thousands of changed files and very long ones stay usable, and pages are told when lines are counted', async () => {
  mkdirSync(join(folder, 'many'))
  for (let index = 0; index < 5000; index++) writeFileSync(join(folder, 'many', `${index}`), 'x\n')
  write('a.txt', numbers(100_000))
  const counted = bot.brain.next('changes.changed', ({ reason }) => reason === 'stats')
  const first = await call('changes.status', target)
  expect([first.total, first.files.length]).toEqual([5001, 2000])
  if (first.statsPending) await counted
  expect((await call('changes.status', { ...target, limit: 1 })).totals).toEqual({ files: 5001, added: 104_960, removed: 0 })
  const diff = await call('changes.diff', { ...target, path: 'a.txt', scope: 'uncommitted' })
  expect([diff.tooLarge, diff.added, diff.hunks]).toEqual([true, 99_960, []])
})

test('a page that watches a folder hears of changes, also of those that Git makes', async () => {
  await call('changes.watch', { ...target, on: true })
  const heard = (): Promise<unknown> => bot.brain.next('changes.changed', ({ reason, rootPath }) => reason === 'files' && rootPath === folder)
  const first = heard()
  write('a.txt', 'two\n')
  await first
  const second = heard()
  plain('commit', '-qam', 'second')
  await second
  await call('changes.watch', { ...target, on: false })
})

test('the message of a commit is drafted by the Bot\'s model, and taken only in the form of one', async () => {
  write('a.txt', 'two\n')
  write('new', 'fresh words\n')
  let asked = ''
  bot.server.answer = (request) => {
    asked = JSON.stringify(request)
    return ['```\nfix: count to two\n```']
  }
  expect(await call('changes.draftMessage', { ...target, paths: ['a.txt', 'new'] })).toEqual({ message: 'fix: count to two' })
  expect(asked).toContain('+two')
  expect(asked).toContain('fresh words')
  bot.server.answer = () => ['Here you are']
  await expect(call('changes.draftMessage', { ...target, paths: ['a.txt'] })).rejects.toThrow('changes_draft_invalid')
})

test('a page that is gone before its watch has begun leaves none running', async () => {
  const watches = (): number => process.getActiveResourcesInfo().filter((name) => name === 'FSEventWrap').length
  const before = watches()
  await call('changes.watch', { ...target, on: true })
  expect(watches()).toBeGreaterThan(before)
  await call('changes.watch', { ...target, on: false })
  await Promise.all([call('changes.watch', { ...target, on: true }), call('changes.watch', { ...target, on: false })])
  expect(watches()).toBe(before)
})

test('of a document the person sees which objects changed', async () => {
  writeFileSync(join(folder, 'letter.docx'), wordDocument('Dear Ana', 'See you\u2028soon'))
  plain('add', '.')
  plain('commit', '-m', 'letter')
  writeFileSync(join(folder, 'letter.docx'), wordDocument('Dear Li', 'See you\u2028soon'))
  const diff = await call('changes.diff', { ...target, scope: 'uncommitted', path: 'letter.docx' })
  expect(diff).toMatchObject({ binary: true, office: { items: [{ kind: 'paragraph', before: 'Dear Ana', after: 'Dear Li' }], omitted: 0 } })
  write('letter.docx', 'no archive\0')
  expect((await call('changes.diff', { ...target, scope: 'uncommitted', path: 'letter.docx' })).office).toBeUndefined()
})
