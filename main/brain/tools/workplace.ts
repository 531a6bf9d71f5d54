import type { Bot } from '#contract/bots/bot.ts'

import type { Brain } from '../brain.ts'
import type { RunRequest } from '../engine/runContext.ts'
import { type SelectedFolder, topicFolders } from '../services/workplace/selectedFolders.ts'

/** The folders that a topic works in, as far as they are on this computer. */
export interface Workplace {
  /** Where relative paths begin; the first of the writable folders. */
  readonly primary: string
  readonly writable: readonly string[]
  readonly readonly: readonly string[]
}

export function workplaceOf(brain: Brain, { bot, topicId }: Pick<RunRequest, 'topicId'> & { bot: Pick<Bot, 'id'> }): Workplace {
  const folders = topicFolders(brain, bot.id, topicId)
  const pathsOf = (wanted: SelectedFolder['role']): string[] => folders.filter(({ role }) => role === wanted).map(({ path }) => path)
  const [primary] = pathsOf('primary')
  if (primary === undefined) throw new Error('The working folder is not on this computer.')
  return { primary, writable: [primary, ...pathsOf('writable')], readonly: pathsOf('readonly') }
}
