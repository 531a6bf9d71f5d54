/*
 * Checks how `Health` treats runs that are slow to end, with a test Bot and with waiting times cut
 * to milliseconds. The first test makes storing the end of a run fail and follows the report, the
 * release and the recovery. The second stops a queued reply twice and expects no report
 * afterwards.
 */
import { expect, test, vi } from 'vitest'

import { RunsRepo } from '#store/runs/runsRepo.ts'

import { defineService } from '../../brain.ts'
import { startTestBot } from '../../testBot.ts'
import { Health } from './health.ts'

test('a run whose end can’t be stored is reported until it is let go, and the Bot then works on', async () => {
  let health!: Health
  // After 10 ms instead of 30 seconds a run that is leaving counts as stuck.
  await using bot = await startTestBot({ services: { zHealth: defineService((brain) => (health = new Health(brain, 10)), { isFirst: true }) } })
  const { brain } = bot
  const { client } = brain
  expect(await client.call('runtime.health.get')).toEqual({ healthy: true, reason: null, botIds: [] })
  // Patched on the prototype, so the repository that the Bot already holds fails too.
  const finish = vi.spyOn(RunsRepo.prototype, 'finish').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { code: 'ERR_SQLITE_ERROR', errcode: 13 })
  })
  try {
    // Waited for before the message is sent, so that the event can't be missed.
    const stuck = brain.next('runtime.health')
    await client.call('chat.send', { botId: bot.id, text: 'Hello' })
    expect(await stuck).toEqual({ healthy: false, reason: 'run_drain_failed', botIds: [bot.id] })
    const failed = brain.next('chat.error')
    expect(await health.release(bot.id)).toMatchObject({ healthy: true })
    expect(await failed).toMatchObject({ code: 'internal' })
  } finally {
    // Without this the next reply could not be stored either.
    finish.mockRestore()
  }
  expect(await bot.ask('And now?')).toMatchObject({ status: 'done', content: 'You said: And now?' })
})

test('a reply that is stopped twice while it waits for its turn has left for good', async () => {
  let health!: Health
  // With no grace at all, a run left behind in the map would be reported almost at once.
  await using bot = await startTestBot({ services: { zHealth: defineService((brain) => (health = new Health(brain, 0)), { isFirst: true }) } })
  const { client } = bot.brain
  const held = Promise.withResolvers<void>()
  bot.server.answer = async function* () {
    yield 'Well'
    await held.promise
  }
  const [begun, ended] = [bot.brain.next('chat.delta'), bot.brain.next('chat.done', ({ stopReason }) => stopReason !== 'aborted')]
  await client.call('chat.send', { botId: bot.id, text: 'Hello' })
  await begun
  // The first reply is still held, so this one has to wait.
  const { runId } = await client.call('chat.send', { botId: bot.id, text: 'Are you there?' })
  await client.call('chat.abort', { runId })
  await client.call('chat.abort', { runId })
  held.resolve()
  await ended
  await bot.ask('And now?')
  expect(health.state.healthy).toBe(true)
})
