import { realpath } from 'node:fs/promises'
import { join, resolve } from 'node:path'

import { isInside } from '#platform/base/isInside.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { folderPaths } from '#store/topics/folderPaths.ts'

import type { Brain } from '../brain.ts'
import type { RunRequest } from '../engine/runContext.ts'

/** The folders that a topic works in, as far as they are on this computer. */
export interface Workplace {
  /** Where relative paths begin; the first of the writable folders. */
  readonly primary: string
  readonly writable: readonly string[]
  readonly readonly: readonly string[]
}

export function workplaceOf({ store, dataDir }: Brain, { bot, topicId }: Pick<RunRequest, 'bot' | 'topicId'>): Workplace {
  const { primary, writable = [], readonly } = store.topicFolders.selection(topicId)
  const paths = folderPaths(store, [primary, ...writable, ...readonly])
  const pathsOf = (ids: readonly string[]) => ids.flatMap((id) => paths.get(id) ?? [])
  const home = join(dataDir, 'bots', bot.id, 'home')
  const first = primary === 'home' ? home : paths.get(primary)
  if (first === undefined) throw new Error('The working folder is not on this computer.')
  return { primary: first, writable: [first, ...pathsOf(writable)], readonly: pathsOf(readonly) }
}

/** The real path of what exists in one of the folders; links are followed before it is judged. */
export async function findInside({ primary, writable, readonly }: Workplace, path: string): Promise<string> {
  const [found, ...roots] = await Promise.all([resolve(primary, path), ...writable, ...readonly].map((each) => unlessMissing(realpath(each))))
  if (found !== undefined && roots.some((root) => root !== undefined && isInside(root, found))) return found
  // Whether it exists elsewhere is nothing that a Bot may find out here.
  throw new Error('The working folders have no such file or folder.')
}
