/*
 * Runs `removeUnusedSkills` twice over real folders, once as of now and once as of more than a day
 * later. The store has skills for `read` and `newer`, none for `left`, and `old` lies beside the
 * current waiting folder.
 */
import { mkdir, readdir } from 'node:fs/promises'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { createBot, createTestStore } from '#store/testStore.ts'

import { removeUnusedSkills } from './removeUnused.ts'
import { skillsFolder, waitingFolder, waitingFolders } from './skillsFolder.ts'

test('only folders that no skill has go away, and none that was made today', async (context) => {
  const store = createTestStore(context)
  const { dataFolder: dataDir } = store
  const botId = createBot(store).id
  const folder = skillsFolder(dataDir, botId)
  const add = (name: string) => store.skills.create({ botId, name, description: name, source: 'taught', enabled: true, folder: name })
  add('read')
  const { skill } = add('newer')
  store.database.run("UPDATE skills SET source = 'unknown' WHERE id = ?", skill.id)
  for (const path of [join(folder, 'read'), join(folder, 'newer'), join(folder, 'left'), waitingFolder(dataDir), join(waitingFolders(dataDir), 'old')]) await mkdir(path, { recursive: true })
  const keepUp = async (now?: number): Promise<string[]> => {
    // The generator does its work between its yields, so the empty loop has to run to the end.
    for await (const _ of removeUnusedSkills({ store, dataDir }, now));
    return [...(await readdir(folder)), String((await readdir(waitingFolders(dataDir))).length)]
  }
  // The last entry counts the waiting folders: `old` goes at once, whatever its age.
  expect(await keepUp()).toEqual(['left', 'newer', 'read', '1'])
  // 100,000,000 ms are more than the 86,400,000 of a day, so `left` is now old enough. `newer`
  // stays even with an unknown source.
  expect(await keepUp(Date.now() + 100_000_000)).toEqual(['newer', 'read', '1'])
})
