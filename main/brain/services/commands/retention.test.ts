/*
 * Fills a bot's folder with logs and temporary files of chosen ages, runs the cleanup once and
 * looks at what is left.
 */
import { mkdir, readdir, utimes, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'

import { createBot, createRun, createTestStore } from '#store/testStore.ts'

import { removeOldOutput } from './retention.ts'

test('logs go with their run, after their time, and the oldest where there are too many', async (context) => {
  const store = createTestStore(context)
  const dataDir = store.dataFolder
  const { id: botId } = createBot(store)
  const run = createRun(store, { botId, conversationId: store.topics.ensureDm(botId).id })
  // One megabyte counts as 1,000,000 bytes. From the latest on, `new` and `first` add up to
  // 800,000 and stay; `second` brings it to 1,200,000 and goes, as do the older ones.
  store.settings.set({ commandLogRetention: { [botId]: { days: 10, megabytes: 1 } } })
  const folder = join(dataDir, 'bots', botId)
  const write = async (path: string, daysAgo: number, size = 400_000): Promise<void> => {
    const file = join(folder, path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, Buffer.alloc(size))
    const at = new Date(Date.now() - daysAgo * 86_400_000)
    await utimes(file, at, at)
    // Set last, because writing the file renews its folder's time, and a temporary folder is
    // judged by that.
    await utimes(dirname(file), at, at)
  }
  for (const [name, daysAgo] of [['new', 0], ['first', 1], ['second', 2], ['third', 3], ['old', 11]] as const) await write(`commands/${run.id}/${name}`, daysAgo)
  // No run has this id, so a day is too old: unknown logs are spared for an hour only. Its single
  // byte leaves the sum above as it is.
  await write('commands/gone/log', 1, 1)
  await write(`temporary/${run.conversationId}/file`, 1)
  await write('temporary/gone/file', 1)
  // A generator does nothing until it is iterated, so the loop is what carries out the removal.
  for await (const _ of removeOldOutput({ store, dataDir })) { /* step by step */ }
  expect(await readdir(join(folder, 'commands'))).toEqual([run.id])
  expect((await readdir(join(folder, 'commands', run.id))).sort()).toEqual(['first', 'new'])
  expect(await readdir(join(folder, 'temporary'))).toEqual([run.conversationId])
})
