/*
 * Runs the functions that write to git repositories against real ones, made with the `git` program
 * in a temporary folder, and checks the outcome with plain git commands or with the functions' own
 * readers. Before each test a new repository with one commit and the files a to d takes over
 * `folder` and `repository`, and `plain` and `write` act on whatever `folder` names at that
 * moment. The tests therefore have to run one after another. Further folders carry the counter in
 * their names, so that they don't collide below the shared root.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, beforeEach, expect, it, vi } from 'vitest'

import { commitFiles } from './commitFiles.ts'
import { findRepository, type Repository } from './git.ts'
import { operationIn, readHead } from './head.ts'
import { isSelfContained } from './layout.ts'
import { fetchFrom, pushTo, readRemotes } from './remotes.ts'
import { gitStatus } from './status.ts'

/**
 * The temporary folder can itself lie behind a symbolic link, as on macOS. Resolving it first
 * keeps the paths built here equal to resolved ones.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), 'git-writes-')))
vi.stubEnv('GIT_CONFIG_GLOBAL', '')
// Child processes inherit this, so a developer's own `~/.gitconfig`, with signing or hooks for
// example, can't change the results.
vi.stubEnv('HOME', root)
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(root, { recursive: true, force: true })
})

/**
 * Nobody keeps the controller, so this signal never aborts.
 */
const signal = new AbortController().signal
const author = { name: 'Person', email: 'person@example.com' }
let count = 0
let folder: string
let repository: Repository
/**
 * Throws when git exits with a failure; its error output is dropped. The identity differs from
 * `author`, so a commit shows which of the two made it.
 */
const plain = (...args: string[]): string =>
  execFileSync('git', ['-C', folder, '-c', 'user.name=P', '-c', 'user.email=p@example.com', ...args], { stdio: ['ignore', 'pipe', 'ignore'] }).toString()
const write = (name: string, text: string): void => writeFileSync(join(folder, name), text)

beforeEach(async () => {
  // The counter is already one ahead inside a test: `repository-0` goes together with `new-1`. The
  // names stay unique all the same.
  folder = join(root, `repository-${count++}`)
  mkdirSync(folder)
  plain('init', '--initial-branch=main')
  for (const name of ['a', 'b', 'c', 'd']) write(name, 'one\n')
  plain('add', '.')
  plain('commit', '-m', 'first')
  repository = (await findRepository(folder))!
})

it('commits exactly the chosen files, whatever is staged and whatever a hook says', async () => {
  // An ordinary `git commit` would be refused by this hook, so a commit that succeeds shows that
  // the hook had no say.
  writeFileSync(join(folder, '.git', 'hooks', 'pre-commit'), '#!/bin/sh\nexit 1\n')
  chmodSync(join(folder, '.git', 'hooks', 'pre-commit'), 0o755)
  write('a', 'two\n')
  plain('add', 'a')
  // Three versions of b exist from here on: "one" in the commit, "staged" in the index and "two"
  // on disk. The one on disk has to be committed.
  write('b', 'staged\n')
  plain('add', 'b')
  write('b', 'two\n')
  rmSync(join(folder, 'c'))
  write('new file', 'two\n')
  write('left', 'two\n')
  const options = { cwd: folder, signal }
  const { commit: head } = await readHead(options)
  const commit = await commitFiles({ paths: ['b', 'c', 'new file'], message: 'second\n\nWhy', head, author }, options)
  expect((await readHead(options)).commit).toBe(commit)
  expect(plain('show', '--format=%an %ae %B', '--name-status').trim()).toBe('Person person@example.com second\n\nWhy\n\n\nM\tb\nD\tc\nA\tnew file')
  expect(plain('show', 'HEAD:b')).toBe('two\n')
  // The staged change to a is still staged and `left` is still untracked. The committed files
  // don't appear, so the index was brought up to date for them.
  expect(plain('status', '--porcelain')).toBe('M  a\n?? left\n')
  // b is the same on disk as in the new commit, so no empty commit is made. `head` must be the new
  // commit here, as the old one is refused below.
  expect(await commitFiles({ paths: ['b'], message: 'nothing', head: commit, author }, options)).toBeUndefined()
  // Somebody else has committed meanwhile.
  await expect(commitFiles({ paths: ['left'], message: 'late', head, author }, options)).rejects.toThrow()
  expect((await readHead(options)).commit).toBe(commit)
})

it('makes the first commit of a repository', async () => {
  const other = join(root, `new-${count}`)
  mkdirSync(other)
  // `plain` works in `folder`, which already has a commit, so git is called directly.
  execFileSync('git', ['init', '--quiet', other])
  writeFileSync(join(other, 'a'), 'one\n')
  const options = { cwd: other, signal }
  const commit = await commitFiles({ paths: ['a'], message: 'first', head: undefined, author }, options)
  expect(commit).toMatch(/^[0-9a-f]{40}$/)
  expect(await gitStatus(options)).toMatchObject({ head: commit, files: [] })
})

it('knows what is under way, and which repositories write elsewhere', async () => {
  expect([await operationIn(repository), await isSelfContained(repository)]).toEqual([undefined, true])
  // The file is empty: that it exists is enough for a merge to be reported.
  writeFileSync(join(folder, '.git', 'MERGE_HEAD'), '')
  expect(await operationIn(repository)).toBe('merge')
  // A linked worktree has a `.git` file that points into the repository, and the repository keeps
  // a record that points back. The claiming folder below has such a pointer too, but nothing in
  // the repository knows of it.
  const further = join(root, `further-${count}`)
  plain('worktree', 'add', '--quiet', further)
  expect(await isSelfContained((await findRepository(further))!)).toBe(true)
  // A file that claims another repository as its own.
  const claiming = join(root, `claiming-${count}`)
  mkdirSync(claiming)
  writeFileSync(join(claiming, '.git'), `gitdir: ${join(folder, '.git')}\n`)
  expect(await isSelfContained((await findRepository(claiming))!)).toBe(false)
  // The log has to go first, because a link can't be made over an existing file. Git appends to
  // this log when HEAD moves, so the link would lead writes out of the repository. Its target is
  // never created: a link that leads nowhere counts too.
  rmSync(join(folder, '.git', 'logs', 'HEAD'))
  symlinkSync(join(root, 'elsewhere'), join(folder, '.git', 'logs', 'HEAD'))
  expect(await isSelfContained(repository)).toBe(false)
})

it('talks to remotes, whose own programs never start', async () => {
  // The apostrophe and the space would break a shell command that doesn't quote the path.
  const origin = join(root, `it's origin-${count}`)
  execFileSync('git', ['clone', '--quiet', '--bare', folder, origin])
  // Each hook and each configured command below would create this one file, so its absence after
  // the push and the fetch speaks for all of them.
  const started = join(root, `started-${count}`)
  for (const hook of ['pre-receive', 'update', 'post-receive', 'post-update', 'reference-transaction', 'proc-receive']) {
    writeFileSync(join(origin, 'hooks', hook), `#!/bin/sh\ntouch ${started}\n`)
    chmodSync(join(origin, 'hooks', hook), 0o755)
  }
  // Git may append arguments to such a command; the semicolon keeps them from becoming further
  // files for `touch`.
  for (const key of ['core.fsmonitor', 'gc.recentObjectsHook', 'uploadpack.packObjectsHook', 'core.alternateRefsCommand']) {
    execFileSync('git', ['-C', origin, 'config', key, `touch ${started};`])
  }
  execFileSync('git', ['-C', origin, 'config', 'gc.auto', '1'])
  plain('remote', 'add', 'origin', origin)
  // `origin` was cloned before this commit, so there is something to push, and it is a
  // fast-forward.
  plain('commit', '--allow-empty', '-m', 'second')
  const options = { cwd: folder, signal, repository }
  const remote = (await readRemotes(options))[0]!
  await pushTo(remote, 'HEAD:refs/heads/main', options)
  expect(execFileSync('git', ['-C', origin, 'log', '--format=%s', 'main']).toString()).toBe('second\nfirst\n')
  await fetchFrom(remote, '+refs/heads/main:refs/remotes/origin/main', options)
  expect(plain('rev-parse', 'origin/main')).toBe(plain('rev-parse', 'main'))
  expect(existsSync(started)).toBe(false)

  // Now `origin` has "second" and this repository has "other", both on top of "first", so neither
  // contains the other.
  plain('reset', '--hard', 'HEAD~1')
  plain('commit', '--allow-empty', '-m', 'other')
  await expect(pushTo(remote, 'HEAD:refs/heads/main', options)).rejects.toMatchObject({ reason: 'diverged' })
  await expect(fetchFrom(remote, 'refs/heads/nowhere', options)).rejects.toMatchObject({ reason: 'unavailable' })
  rmSync(origin, { recursive: true })
  await expect(pushTo(remote, 'HEAD:refs/heads/main', options)).rejects.toMatchObject({ reason: 'unavailable' })
})

it('says that it does not know what became of a push which nobody answers', async () => {
  // Accepts connections and discards what arrives without ever answering. The error handler
  // matters when git is stopped and the connection breaks: an unhandled socket error would fail
  // the run.
  const server = createServer((socket) => socket.on('error', () => {}).resume()).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const address = server.address()
  const port = typeof address === 'object' ? address?.port : 0
  plain('remote', 'add', 'silent', `git://127.0.0.1:${port}/repository`)
  const options = { cwd: folder, signal, repository, timeoutMs: 700 }
  const remote = (await readRemotes(options))[0]!
  // The connection stood and data may have arrived before the time ran out, so neither success nor
  // failure can be claimed.
  await expect(pushTo(remote, 'HEAD:refs/heads/main', options)).rejects.toMatchObject({ reason: 'uncertain' })
  server.close()
  // The server closes fully only when its connections have ended. After that the port refuses
  // connections, so nothing can have arrived. The long timeout makes sure that the refusal, not
  // the clock, ends this push.
  await new Promise((resolve) => server.once('close', resolve))
  await expect(pushTo(remote, 'HEAD:refs/heads/main', { ...options, timeoutMs: 30_000 })).rejects.toMatchObject({ reason: 'network' })
})
