/*
 * Runs a whole test bot against a scripted model server and checks the order of the status events
 * that a client receives.
 */
import { expect, test } from 'vitest'

import type { Reply } from '../../../../test/modelServer.ts'
import { startTestBot } from '../../testBot.ts'

test('a person sees that a busy server is asked again, until it answers', async () => {
  await using bot = await startTestBot()
  const states: unknown[] = []
  // A retry is noted by its attempt number, anything else by its state, so the single 503 shows as
  // 1 between two 'running'.
  bot.brain.client.on('chat.status', ({ state, reconnecting }) => states.push(reconnecting?.attempt ?? state))
  const replies: Reply[] = [{ status: 503, message: 'Later' }]
  bot.server.answer = () => replies.shift() ?? ['Here']
  expect(await bot.ask('Hello')).toMatchObject({ content: 'Here' })
  expect(states).toEqual(['running', 1, 'running', 'idle'])
})
