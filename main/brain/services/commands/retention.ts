import type { Dirent } from 'node:fs'
import { readdir, realpath, rm, rmdir, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { removeFolder } from '#platform/files/removeFolder.ts'

import type { Brain } from '../../brain.ts'
import { temporaryFolder } from './environment.ts'
import { commandLogFolder } from './logFiles.ts'

const DAY_MS = 86_400_000
const MEGABYTE = 1_000_000
const DEFAULT = { days: 30, megabytes: 200 }
const TEMPORARY_DAYS = 7
/** A run or topic is stored before its files are there, and what is new may still be written. */
const NEW_MS = 3_600_000

/** Lets go of what commands left behind: with its run or topic, after its time, and of more than there is room for the oldest. */
export async function* removeOldOutput({ store, dataDir }: Pick<Brain, 'store' | 'dataDir'>, now = Date.now()): AsyncGenerator<void> {
  store.backgroundCommands.prune(now)
  const { commandLogRetention = {} } = store.settings.get()
  for (const { name: botId } of await foldersIn(join(dataDir, 'bots'))) {
    const { days, megabytes } = commandLogRetention[botId] ?? DEFAULT
    let bytes = 0
    for (const { path, size, modifiedAt, isKnown } of await logsOf(commandLogFolder(dataDir, botId), (runId) => store.runs.get(runId) !== undefined)) {
      const age = now - modifiedAt
      bytes += size
      if ((isKnown && age < days * DAY_MS && bytes <= megabytes * MEGABYTE) || age < NEW_MS) continue
      await rm(path, { force: true })
      // Its folder goes with the last log.
      await rmdir(dirname(path)).catch(() => {})
      yield
    }
    for (const { name: topicId } of await foldersIn(temporaryFolder(dataDir, botId))) {
      const path = join(temporaryFolder(dataDir, botId), topicId)
      const age = now - (await stat(path)).mtimeMs
      if (age < (store.topics.get(topicId) ? TEMPORARY_DAYS * DAY_MS : NEW_MS)) continue
      // Its commands may still run, and can make it look as old as they like.
      await removeFolder(await realpath(path)).catch(() => {})
      yield
    }
  }
}

interface Log {
  readonly path: string
  readonly size: number
  readonly modifiedAt: number
  readonly isKnown: boolean
}

/** The latest first. */
async function logsOf(folder: string, isKnownRun: (runId: string) => boolean): Promise<Log[]> {
  const logs: Log[] = []
  for (const { name: runId } of await foldersIn(folder)) {
    const isKnown = isKnownRun(runId)
    for (const name of await readdir(join(folder, runId))) {
      const path = join(folder, runId, name)
      const { size, mtimeMs: modifiedAt } = await stat(path)
      logs.push({ path, size, modifiedAt, isKnown })
    }
  }
  return logs.sort((a, b) => b.modifiedAt - a.modifiedAt)
}

const foldersIn = async (path: string): Promise<Dirent[]> =>
  (await readdir(path, { withFileTypes: true }).catch(() => [])).filter((entry) => entry.isDirectory())
