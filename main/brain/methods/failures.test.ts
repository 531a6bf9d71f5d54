/*
 * Checks what a caller and the log get to see when a method throws. A store method is made to
 * fail, bots.list is called through the client, and both the told error and the log are compared.
 */
import { expect, test, vi } from 'vitest'

import { BotsRepo } from '#store/bots/botsRepo.ts'

import { createDataFolder, startTestBrain } from '../testBrain.ts'

test.each([
  ['a fault', new Error('with sk-secret words'), 'Internal error', { error: 'Error' }],
  ['a full disk', Object.assign(new Error('full'), { errcode: 13 }), 'disk_full', undefined],
])('%s of a method is told in fitting words, and logged without its own', async (_, error, told, logged) => {
  await using folder = await createDataFolder()
  const brain = await startTestBrain(folder.path)
  // Replaced on the prototype, so the repo the running brain already holds fails too.
  const fault = vi.spyOn(BotsRepo.prototype, 'page').mockImplementation(() => { throw error })
  try {
    await expect(brain.client.call('bots.list')).rejects.toThrow(told)
    // A full disk is expected to leave no log entry, a plain fault exactly one.
    expect(brain.log).toMatchObject(logged ? [{ event: 'method_failed', method: 'bots.list', ...logged }] : [])
    expect(JSON.stringify(brain.log)).not.toContain('secret')
  } finally {
    // Undone even after a failed check, so that other tests get the real method.
    fault.mockRestore()
    await brain.stop()
  }
})
