import { expect, test, vi } from 'vitest'

import { type Brain, defineService } from '../../brain.ts'
import { createDataFolder, startTestBrain } from '../../testBrain.ts'
import { services as awakeOf } from './index.ts'

test('the computer stays awake for what needs it most, until all of it has ended', async () => {
  await using folder = await createDataFolder()
  let brain: Brain | undefined
  const running = await startTestBrain(folder.path, { services: { access: defineService((owner) => (brain = owner), { isFirst: true }) } })
  if (!brain) throw new Error('No brain')
  awakeOf(brain)
  const { activity } = brain
  const asked = async (...expected: string[]) =>
    vi.waitFor(() => expect(running.awake.map(({ mode, reason }) => `${mode} ${reason}`)).toEqual(expected))
  activity.begin()()
  const endWaiting = activity.begin({ mode: 'on_ac', reason: 'waiting' })
  const endRunning = activity.begin({ mode: 'always', reason: 'running' })
  activity.begin({ mode: 'on_ac', reason: 'running' })()
  endRunning()
  endRunning()
  endWaiting()
  await asked('on_ac waiting', 'always running', 'on_ac waiting', 'never none')
  expect(activity.quietForMs()).toBeGreaterThan(0)
  await running.stop()
})
