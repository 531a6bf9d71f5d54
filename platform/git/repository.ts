import { mkdir, readFile, realpath, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'

import { unlessMissing } from '../base/systemError.ts'

export interface Repository {
  /** The folder that holds the files, with all links resolved. */
  readonly folder: string
  /** What this folder has of its own: what is checked out, and the index. */
  readonly gitFolder: string
  /** What it shares with its further work trees. */
  readonly commonFolder: string
}

/** The repository around a folder, found without starting Git. */
export async function findRepository(start: string): Promise<Repository | undefined> {
  for (let folder = await realpath(start); ; folder = dirname(folder)) {
    const gitFolder = await gitFolderIn(folder)
    if (gitFolder) {
      const common = await unlessMissing(readFile(join(gitFolder, 'commondir'), 'utf8'))
      return { folder, gitFolder, commonFolder: common === undefined ? gitFolder : resolve(gitFolder, common.trim()) }
    }
    if (folder === dirname(folder)) return undefined
  }
}

/**
 * What a sandbox opens for work in a repository: everything of Git's own can be written but what would start programs the
 * next time that the person uses Git there.
 */
export async function repositoryPlaces({ gitFolder, commonFolder }: Repository): Promise<{ writable: string[]; readable: string[] }> {
  const hooks = join(commonFolder, 'hooks')
  // What isn't there yet couldn't be kept from being made.
  await mkdir(hooks, { recursive: true })
  return { writable: [gitFolder, commonFolder], readable: [hooks, join(commonFolder, 'config'), join(gitFolder, 'config.worktree')] }
}

async function gitFolderIn(folder: string): Promise<string | undefined> {
  const entry = join(folder, '.git')
  const found = await unlessMissing(stat(entry))
  // In a further work tree, and in a submodule, it is a file that tells where the folder is.
  const target = found?.isFile() ? /^gitdir: (.+)$/m.exec(await readFile(entry, 'utf8'))?.[1] : '.git'
  if (!found || target === undefined) return undefined
  const gitFolder = resolve(folder, target)
  return (await unlessMissing(stat(join(gitFolder, 'HEAD')))) ? gitFolder : undefined
}
