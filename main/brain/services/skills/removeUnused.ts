import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

import type { Brain } from '../../brain.ts'
import { CURRENT, skillsFolder, waitingFolders } from './skillsFolder.ts'

const DAY = 86_400_000

/** Removes what earlier versions of skills and deleted Bots left, and copies that waited for another run of the program. */
export async function* removeUnusedSkills({ store, dataDir }: Pick<Brain, 'store' | 'dataDir'>, now = Date.now()): AsyncGenerator<void> {
  const waiting = waitingFolders(dataDir)
  for (const name of await namesIn(waiting)) if (name !== CURRENT) await rm(join(waiting, name), { recursive: true, force: true })
  for (const botId of await namesIn(join(dataDir, 'bots'))) {
    yield
    const parent = skillsFolder(dataDir, botId)
    for (const name of await namesIn(parent)) {
      const path = join(parent, name)
      // One that was just made may not be stored yet, and one that was just replaced may be in use.
      if (store.skills.hasFolder(name) || now - (await stat(path)).mtimeMs < DAY) continue
      await rm(path, { recursive: true, force: true })
    }
  }
}

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => [])
