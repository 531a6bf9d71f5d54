/*
 * Builds real repositories in a temporary folder and checks which folders `withRepository` adds to
 * a command's writable ones. A genuine work tree gets its Git folders, while three forged ones get
 * nothing.
 */
import { execFileSync } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import { createDataFolder } from '../../testBrain.ts'
import { withRepository } from './repositoryRules.ts'

test('Git works in a further work tree, but no file can pass off a stranger\'s repository as its own', async () => {
  await using folder = await createDataFolder()
  const place = (name: string): string => join(folder.path, name)
  // The name and address are passed along because a commit fails on a machine where Git has no
  // identity set.
  const git = (...args: string[]): void => void execFileSync('git', ['-c', 'user.name=A', '-c', 'user.email=a@b', ...args], { cwd: folder.path, stdio: 'ignore' })
  git('init', 'main')
  git('-C', 'main', 'commit', '--allow-empty', '-m', 'First')
  git('-C', 'main', 'worktree', 'add', place('tree'))
  const opened = async (name: string): Promise<readonly string[]> => {
    const { writable } = await withRepository({ cwd: place(name), writable: [place(name)] }, place(name))
    // The first entry is the folder passed in, so what remains was added. Empty means that the
    // rules came back unchanged.
    return writable.slice(1)
  }
  expect(await opened('tree')).toEqual([place('main/.git/worktrees/tree'), place('main/.git')])

  await mkdir(place('pointing'))
  // `main/.git` has no `gitdir` file that leads back here, so the claim stays one-sided.
  await writeFile(place('pointing/.git'), `gitdir: ${place('main/.git')}`)
  await mkdir(place('copying'))
  // This Git folder does link back, but to `tree/.git` and not to `copying/.git`.
  await writeFile(place('copying/.git'), `gitdir: ${place('main/.git/worktrees/tree')}`)
  await mkdir(place('sharing/.git'), { recursive: true })
  await writeFile(place('sharing/.git/HEAD'), 'ref: refs/heads/main')
  // Here the Git folder itself is writable, so the common folder has to be as well, and
  // `main/.git` is not.
  await writeFile(place('sharing/.git/commondir'), place('main/.git'))
  for (const name of ['pointing', 'copying', 'sharing']) expect(await opened(name)).toEqual([])
})
