import { createHash } from 'node:crypto'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'

import { unlessMissing } from '#platform/base/systemError.ts'

import type { CommandOrigin } from './command.ts'

/** A model names its calls as it likes, so only a digest of that gets into a path. */
const endOf = (toolCallId: string): string => `-${createHash('sha256').update(toolCallId).digest('hex').slice(0, 16)}.log`

/** Below it each run with commands has a folder. Bots may read their own. */
export const commandLogFolder = (dataDir: string, botId: string): string => join(dataDir, 'bots', botId, 'commands')

export function newLogFile(dataDir: string, { botId, runId, toolCallId }: Pick<CommandOrigin, 'botId' | 'runId' | 'toolCallId'>): string {
  return join(commandLogFolder(dataDir, botId), runId, `${Date.now()}${endOf(toolCallId)}`)
}

/** The logs of a run in the order in which its commands began, or only that of one call. */
export async function findLogFiles(dataDir: string, { botId, runId }: Pick<CommandOrigin, 'botId' | 'runId'>, toolCallId?: string): Promise<string[]> {
  const folder = join(commandLogFolder(dataDir, botId), runId)
  const names = (await unlessMissing(readdir(folder))) ?? []
  const found = names.filter((name) => toolCallId === undefined || name.endsWith(endOf(toolCallId)))
  return found.sort().map((name) => join(folder, name))
}
