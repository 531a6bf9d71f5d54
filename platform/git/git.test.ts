/*
 * Runs real Git in a fresh repository per test, and checks the wrappers around it: which programs
 * they let Git start, how they set configuration, their limits, and how a status is parsed.
 * Planted scripts and hooks leave a marker file in the folder `started`, so an empty folder there
 * means that none of them ran. `plain` calls Git directly, without the wrappers, to prepare a
 * repository and to show the difference.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, beforeEach, describe, expect, it, vi } from 'vitest'

import { findRepository, git, readGit, setConfiguration } from './git.ts'
import { gitStatus, parseStatus } from './status.ts'
import { addWorkTree, removeWorkTree } from './workTrees.ts'

const root = realpathSync(mkdtempSync(join(tmpdir(), 'git-')))
const globalFile = join(root, 'global')
// Recent versions of Git refuse local paths as the source of a submodule unless the file protocol
// is allowed.
writeFileSync(globalFile, '[user]\n\tname = Person\n\temail = person@example.com\n[init]\n\tdefaultBranch = main\n[protocol "file"]\n\tallow = always\n')
vi.stubEnv('GIT_CONFIG_GLOBAL', globalFile)
vi.stubEnv('HOME', root)
// The same settings also lie in the home folder, for a Git that is started without the variable
// above.
writeFileSync(join(root, '.gitconfig'), readFileSync(globalFile))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(root, { recursive: true, force: true })
})

const signal = new AbortController().signal
let folder: string
let started: string
let count = 0
/**
 * It throws when Git exits with an error, so a failed preparation fails the test.
 */
const plain = (...args: string[]) => execFileSync('git', ['-C', folder, ...args], { stdio: ['ignore', 'pipe', 'ignore'] }).toString()

beforeEach(() => {
  folder = join(root, `repository-${count++}`)
  // Inside `.git` the markers don't show up as untracked files in a status.
  started = join(folder, '.git', 'started')
  mkdirSync(folder)
  plain('init')
  writeFileSync(join(folder, 'file'), 'one\n')
  plain('add', '.')
  plain('commit', '-m', 'first')
  mkdirSync(started)
})

describe('in a repository whose configuration names programs everywhere', () => {
  beforeEach(() => {
    const program = (name: string): string => {
      const file = join(started, '..', `${name}.sh`)
      // The script leaves a marker with its own name, then passes its input through, so that as a
      // clean or smudge filter it leaves the content as it was.
      writeFileSync(file, `#!/bin/sh\ntouch ${started}/${name}\ncat 2>/dev/null\n`)
      chmodSync(file, 0o755)
      return file
    }
    writeFileSync(join(folder, '.git', 'more'), `[core]\n\tfsmonitor = ${program('included')}\n`)
    const keys = [
      'core.fsmonitor', 'core.sshCommand', 'core.pager', 'core.editor', 'core.askPass', 'core.gitProxy', 'core.alternateRefsCommand',
      'sequence.editor', 'credential.helper', 'diff.external', 'diff.evil.command', 'diff.evil.textconv', 'filter.evil.clean', 'filter.evil.smudge',
      'filter.evil.process', 'merge.evil.driver', 'gpg.program', 'interactive.diffFilter', 'remote.origin.uploadpack', 'remote.origin.receivepack',
    ]
    for (const key of keys) plain('config', key, program(key))
    // The exclamation mark makes Git run the alias as a shell command. Git ignores an alias named
    // like a built-in command, so `status` keeps its meaning.
    for (const alias of ['status', 'unknown']) plain('config', `alias.${alias}`, `!${program('alias')}`)
    // Git then treats a failing filter as an error instead of taking the content unfiltered.
    plain('config', 'filter.evil.required', 'true')
    plain('config', 'commit.gpgSign', 'true')
    // An ssh address makes a fetch or push need the ssh command, and names under `.invalid` never
    // resolve.
    plain('config', 'remote.origin.url', 'ssh://nowhere.invalid/x')
    plain('config', 'include.path', join(folder, '.git', 'more'))
    // Only with this extension does Git read `config.worktree`, written next.
    plain('config', 'extensions.worktreeConfig', 'true')
    writeFileSync(join(folder, '.git', 'config.worktree'), `[core]\n\tfsmonitor = ${program('work tree')}\n`)
    // The drivers called `evil` do nothing until attributes assign them to files; this assigns
    // them to all.
    writeFileSync(join(folder, '.gitattributes'), '* filter=evil diff=evil merge=evil\n')
    for (const hook of ['pre-commit', 'post-checkout', 'post-commit', 'reference-transaction', 'pre-push', 'post-index-change', 'prepare-commit-msg', 'post-merge']) {
      writeFileSync(join(folder, '.git', 'hooks', hook), readFileSync(program(hook)))
      chmodSync(join(folder, '.git', 'hooks', hook), 0o755)
    }
    writeFileSync(join(folder, 'file'), 'two\n')
    // The plain calls above may have set off some of the programs already, so the markers start
    // afresh.
    rmSync(started, { recursive: true })
    mkdirSync(started)
  })

  it('starts none of them, and does its work', async () => {
    const options = { cwd: folder, signal, timeoutMs: 60_000 }
    expect((await gitStatus(options)).files.map(({ path }) => path)).toEqual(['file', '.gitattributes'])
    expect(await readGit(['diff'], options)).toContain('+two')
    await readGit(['add', '--all'], options)
    await readGit(['commit', '-m', 'second'], options)
    expect(await readGit(['log', '-p', '--format=%an %s'], options)).toMatch(/^Person second\n[^]+Person first/)
    // The branch starts at the first commit and gets one of its own, so merging `main` can't be a
    // mere fast-forward.
    await readGit(['branch', 'side', 'HEAD~1'], options)
    await readGit(['checkout', '--quiet', 'side'], options)
    await readGit(['commit', '--allow-empty', '-m', 'third'], options)
    await readGit(['merge', '--quiet', '-m', 'merged', 'main'], options)
    // Writing a file from a commit into the folder is where Git would run a smudge filter.
    await readGit(['checkout', 'HEAD~1', '--', 'file'], options)
    // The remote can't be reached, so failure is expected here; what counts is that no marker is
    // left.
    expect((await git(['fetch', 'origin'], options)).exitCode).not.toBe(0)
    expect((await git(['push', 'origin', 'main'], options)).exitCode).not.toBe(0)
    expect((await git(['unknown'], options)).exitCode).not.toBe(0)
    const repository = await findRepository(folder)
    const further = join(root, `further-${count}`)
    await addWorkTree(repository!, further, { commit: 'main', branch: 'third', signal })
    expect(readFileSync(join(further, 'file'), 'utf8')).toBe('two\n')
    expect(await gitStatus({ ...options, cwd: further })).toMatchObject({ branch: 'third', files: [] })
    await removeWorkTree(repository!, further, signal)
    expect(existsSync(further)).toBe(false)
    expect(readdirSync(started)).toEqual([])

    // The same repository does start them for whoever asks plainly.
    expect(() => plain('diff')).toThrow()
    // This shows that the planted programs do work, without which the empty folder above would
    // prove nothing.
    expect(readdirSync(started)).not.toEqual([])
  })

  it('runs the hooks alone when they are asked for', async () => {
    await readGit(['commit', '--allow-empty', '-m', 'with hooks'], { cwd: folder, signal, hooks: true })
    expect(readdirSync(started)).toContain('pre-commit')
    // Markers of configuration keys have a dot, as in `core.editor`, and those of hooks have none,
    // so this finds programs started through a key.
    expect(readdirSync(started).filter((name) => name.includes('.'))).toEqual([])
  })
})

it('looks into no submodule, whose own configuration could name programs', async () => {
  const inner = join(folder, 'inner')
  // The clone is there first, so `submodule add` takes it over as it stands and its configuration
  // lies in `inner` itself.
  plain('clone', '--quiet', folder, inner)
  plain('-c', 'protocol.file.allow=always', 'submodule', 'add', '--quiet', folder, 'inner')
  plain('commit', '-m', 'submodule')
  for (const [key, value] of [['filter.evil.clean', `touch ${started}/clean; cat`], ['core.fsmonitor', `touch ${started}/monitor`]] as const) {
    execFileSync('git', ['-C', inner, 'config', key, value])
  }
  writeFileSync(join(inner, '.gitattributes'), '* filter=evil\n')
  writeFileSync(join(inner, 'file'), 'new\n')
  // Both repositories now have changes, so Git has a reason to look into the submodule as well.
  writeFileSync(join(folder, 'file'), 'new\n')
  const options = { cwd: folder, signal }
  await gitStatus(options)
  await readGit(['diff'], options)
  await readGit(['add', '--all'], options)
  await readGit(['commit', '--all', '-m', 'all'], options)
  // `git` hands back the exit code, and this test makes no demand on it.
  await git(['rm', '--cached', 'inner'], options)
  expect(readdirSync(started)).toEqual([])
})

it('keeps what a repository says about its remotes and branches, and sets it', async () => {
  const origin = join(root, `origin-${count}`)
  execFileSync('git', ['clone', '--quiet', '--bare', folder, origin])
  const repository = await findRepository(folder)
  await setConfiguration(repository!, 'remote.origin.url', origin, signal)
  await setConfiguration(repository!, 'remote.origin.fetch', '+refs/heads/*:refs/remotes/origin/*', signal)
  await setConfiguration(repository!, 'branch.main.remote', 'origin', signal)
  await setConfiguration(repository!, 'branch.main.merge', 'refs/heads/main', signal)
  // Quotes, blanks and a backslash need escaping in a configuration file; the log below must give
  // the name back unchanged.
  await setConfiguration(repository!, 'user.name', 'A "quoted" \\ name', signal)
  const options = { cwd: join(folder), signal }
  await readGit(['fetch', '--quiet'], options)
  // The fetch brought `origin/main` level with `main`, so this one commit makes the branch ahead
  // by 1, and the push brings it back to 0.
  await readGit(['commit', '--allow-empty', '-m', 'ahead'], options)
  expect(await gitStatus(options)).toMatchObject({ branch: 'main', upstream: { name: 'origin/main', ahead: 1, behind: 0 } })
  expect(await readGit(['log', '-1', '--format=%an'], options)).toBe('A "quoted" \\ name\n')
  await readGit(['push', '--quiet', 'origin', 'main'], options)
  expect((await gitStatus(options)).upstream?.ahead).toBe(0)
})

it('ends Git at its limits and at the signal', async () => {
  const options = { cwd: folder, signal }
  // The message four times over is longer than 10 bytes; output beyond the limit is cut and
  // marked, not refused.
  expect(await git(['log', '--format=%B%B%B%B'], { ...options, maxBytes: 10 })).toMatchObject({ truncated: true })
  // With a signal aborted beforehand the call must reject with the signal's own reason.
  await expect(git(['cat-file', '--batch'], { ...options, signal: AbortSignal.abort(new Error('gone')) })).rejects.toThrow('gone')
  // One millisecond is too short for Git to start and answer, so the time limit strikes first.
  await expect(git(['status'], { ...options, timeoutMs: 1 })).rejects.toMatchObject({ code: 'timeout' })
})

it('reads every kind of entry of a status', () => {
  // The entries are joined by zero bytes, so names may hold blanks and line breaks. A renamed file
  // takes two entries, the new name and then the old one, and the empty last entry supplies the
  // closing zero byte.
  const entries = [
    '# branch.oid (initial)', '# branch.head (detached)', '# branch.upstream origin/a b', '# branch.ab +2 -3',
    '1 .M N... 100644 100644 100644 a a with two blanks', '1 A. S.M. 000000 160000 160000 a a sub',
    '2 R. N... 100644 100644 100644 a a R100 new name', 'old\nname', 'u UU N... 100644 100644 100644 100644 a a a both', '? new file', '! ignored', '',
  ]
  expect(parseStatus(entries.join('\0'))).toEqual({
    head: undefined, branch: undefined, upstream: { name: 'origin/a b', ahead: 2, behind: 3 },
    files: [
      { path: 'with two blanks', state: 'changed', index: '.', workTree: 'M', isSubmodule: false },
      { path: 'sub', state: 'changed', index: 'A', workTree: '.', isSubmodule: true },
      { path: 'new name', state: 'changed', index: 'R', workTree: '.', from: 'old\nname', isSubmodule: false },
      { path: 'both', state: 'conflict', index: 'U', workTree: 'U', isSubmodule: false },
      { path: 'new file', state: 'untracked', index: '.', workTree: '.', isSubmodule: false },
      { path: 'ignored', state: 'ignored', index: '.', workTree: '.', isSubmodule: false },
    ],
  })
})
