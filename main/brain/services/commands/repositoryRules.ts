import { readFile, realpath } from 'node:fs/promises'
import { join } from 'node:path'

import { isInside } from '#platform/base/isInside.ts'
import { findRepository, repositoryPlaces } from '#platform/git/git.ts'
import type { SandboxRules } from '#platform/sandbox/sandbox.ts'

/** Lets Git work in a command's folder, also where its own files lie elsewhere, as those of a further work tree do. */
export async function withRepository(rules: SandboxRules, cwd: string): Promise<SandboxRules> {
  const repository = await findRepository(cwd)
  if (!repository) return rules
  const [gitFolder, commonFolder] = await Promise.all([realpath(repository.gitFolder), realpath(repository.commonFolder)])
  const isWritable = (path: string): boolean => rules.writable.some((folder) => isInside(folder, path))
  if (!isWritable(repository.folder)) return rules
  // What a Bot can write may name any folder as its repository's. Elsewhere, only the repository itself can say that it belongs here.
  const isOwn = isWritable(gitFolder) ? isWritable(commonFolder) : (await linkBack(gitFolder)) === join(repository.folder, '.git')
  if (!isOwn) return rules
  const { writable, readable } = await repositoryPlaces({ ...repository, gitFolder, commonFolder })
  return { ...rules, writable: [...rules.writable, ...writable], readable: [...(rules.readable ?? []), ...readable] }
}

const linkBack = async (gitFolder: string): Promise<string | undefined> => readFile(join(gitFolder, 'gitdir'), 'utf8').then((text) => text.trim(), () => undefined)
