import { join } from 'node:path'

import type { Bot } from '#contract/bots/bot.ts'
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

export function workplaceOf({ store, dataDir }: Brain, { bot, topicId }: Pick<RunRequest, 'topicId'> & { bot: Pick<Bot, 'id'> }): Workplace {
  const { primary, writable = [], readonly } = store.topicFolders.selection(topicId)
  const paths = folderPaths(store, [primary, ...writable, ...readonly])
  const pathsOf = (ids: readonly string[]) => ids.flatMap((id) => paths.get(id) ?? [])
  const home = join(dataDir, 'bots', bot.id, 'home')
  const first = primary === 'home' ? home : paths.get(primary)
  if (first === undefined) throw new Error('The working folder is not on this computer.')
  return { primary: first, writable: [first, ...pathsOf(writable)], readonly: pathsOf(readonly) }
}
