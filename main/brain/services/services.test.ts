/*
 * Runs a brain with five small services, two of which throw while starting and one while ending.
 * The finishers of `a` and `c` read the settings after giving up their turn, so a database closed
 * too early would show as a further failure in the log. The match on the log is also one on its
 * length, so no such entry can hide.
 */
import { expect, test } from 'vitest'

import { type Brain, defineService } from '../brain.ts'
import { createDataFolder, startTestBrain } from '../testBrain.ts'

test('a service that fails takes no other with it, and all end in reverse order while the database is open', async () => {
  await using folder = await createDataFolder()
  const steps: string[] = []
  const late = Promise.withResolvers<void>()
  const broken = defineService((): object => { throw new Error('broken') }, { isFirst: true })
  const ending = (name: string, finish: (brain: Brain) => void, isFirst = false) => defineService((brain) => {
    brain.onStop(async () => {
      await Promise.resolve()
      steps.push(name)
      finish(brain)
    })
    if (name === 'c') late.resolve()
    return {}
  }, { isFirst })
  const brain = await startTestBrain(folder.path, {
    services: {
      broken,
      a: ending('a', ({ store }) => void store.settings.get(), true),
      b: ending('b', () => { throw new Error('no end') }),
      broken2: defineService((): object => { throw new Error('broken later') }),
      c: ending('c', ({ store }) => void store.settings.get()),
    },
  })
  expect(await brain.client.call('bots.list')).toHaveLength(1)
  // `startTestBrain` is back before the later services have started, and a stop ends their
  // starting. As `c` is the last entry, its start means that `b` and `broken2` had their turn.
  await late.promise
  await brain.stop()
  expect(steps).toEqual(['c', 'b', 'a'])
  expect(brain.log).toMatchObject([
    { event: 'service_start_failed', service: 'broken', at: expect.stringContaining('services.test.ts') },
    { event: 'service_start_failed', service: 'broken2' },
    { event: 'service_stop_failed' },
  ])
})
