/*
 * Writes about 8 MB through a CommandLog, well past its 5 MiB limit, and reads the file back to
 * check that the first and last lines survive whole.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import { createDataFolder } from '../../testBrain.ts'
import { CommandLog } from './commandLog.ts'
import { readLogEnd, readLogPart } from './readLog.ts'

test('a log without end keeps its beginning and what came last, and says so', async () => {
  await using folder = await createDataFolder()
  const failures: unknown[] = []
  const log = await CommandLog.create(join(folder.path, 'new', 'log'), (error) => failures.push(error))
  for (let line = 0; line < 800; line++) {
    log.add(`${line} ${'ä'.repeat(5000)}\n`)
    // A hundred lines make about 1 MB, just under the 1 MiB that may wait for the disk, so none
    // are dropped there.
    if (line % 100 === 99) await expect.poll(() => readLogEnd(log.path, 12_000)).toMatch(`${line} `)
  }
  await log.close()
  expect(failures).toEqual([])
  expect((await stat(log.path)).size).toBeLessThanOrEqual(5 * 1024 * 1024)
  const first = await readLogPart([log.path], 0, 15_000)
  expect(first).toMatchObject({ text: expect.stringMatching(/^0 ä+\n$/), nextOffset: 10_003, truncated: true })
  expect(await readLogEnd(log.path, 12_000)).toMatch(/^799 ä+\n$/)
  expect((await readLogPart([log.path], 10_005, 1001)).text).toMatch(/^ä+$/)
})
