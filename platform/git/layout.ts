import { lstat, readdir, readFile, realpath } from 'node:fs/promises'
import { join } from 'node:path'

import { unlessMissing } from '../base/systemError.ts'
import type { Repository } from './repository.ts'

/**
 * Whether all that Git writes lies in the repository itself. Whoever can write there could otherwise send it anywhere, by a
 * link or by the file that names another repository.
 */
export async function isSelfContained({ folder, gitFolder, commonFolder }: Repository): Promise<boolean> {
  const entry = join(folder, '.git')
  const isOwn = (await lstat(entry)).isDirectory() ? gitFolder === entry : await isLinkedBack(gitFolder, entry)
  if (!isOwn || (await realpath(gitFolder)) !== gitFolder || (await realpath(commonFolder)) !== commonFolder) return false
  const folders = gitFolder === commonFolder ? [commonFolder] : [gitFolder, commonFolder]
  const found = await Promise.all(folders.flatMap((each) => [hasLink(each, false), ...['logs', 'refs'].map((name) => hasLink(join(each, name), true))]))
  return !found.includes(true)
}

/** Only the repository that a further work tree belongs to can say so. */
async function isLinkedBack(gitFolder: string, entry: string): Promise<boolean> {
  const named = await unlessMissing(readFile(join(gitFolder, 'gitdir'), 'utf8'))
  return named !== undefined && named.trim() === entry
}

async function hasLink(folder: string, isDeep: boolean): Promise<boolean> {
  const entries = (await unlessMissing(readdir(folder, { withFileTypes: true, recursive: isDeep }))) ?? []
  return entries.some((entry) => entry.isSymbolicLink() && entry.name !== 'hooks')
}
