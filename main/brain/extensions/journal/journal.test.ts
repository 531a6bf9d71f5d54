/*
 * Makes four calls in a first run, then lets a second run pass for its continuation and repeat
 * them. What the model is told is compared with `sent`, which shows what the tool really did.
 */
import * as z from 'zod'
import { expect, test, vi } from 'vitest'

import { lastText } from '../../../../test/modelServer.ts'
import { defineService, type Brain } from '../../brain.ts'
import { startTestBot } from '../../testBot.ts'
import { defineTool } from '../../tools/tool.ts'
import { journal as words } from '../../words/journal.ts'

test('resumed work does nothing again that may have happened before', async () => {
  const sent: string[] = []
  const send = defineTool({ schema: z.strictObject({ to: z.string(), text: z.string() }), description: '', attributes: { readOnly: false } }, () => async ({ to }) => {
    sent.push(to)
    if (to === 'nobody') throw new Error('No such person')
    return `Sent to ${to}`
  })
  let brain: Brain | undefined
  const reach = defineService((made: Brain) => {
    brain = made
    return {}
  }, { isFirst: true })
  await using bot = await startTestBot({ tools: { send: { send } }, services: { reach } })
  const { store } = brain!
  const calls = ['Ada', 'Ada', 'nobody', 'Eve'].map((to) => ({ tool: 'send', input: { to, text: 'Hi' } }))
  let left = [...calls]
  bot.server.answer = () => [left.shift() ?? 'Done']
  const { runId } = await bot.ask('Tell them')
  expect(sent).toEqual(['Ada', 'Ada', 'nobody', 'Eve'])
  const first = store.toolJournal.forRun(runId!)
  expect(first.map(({ state, ordinal, resultSummary }) => [state, ordinal, resultSummary])).toEqual([
    ['done', 1, 'Sent to Ada'], ['done', 2, 'Sent to Ada'], ['failed', 1, 'No such person'], ['done', 1, 'Sent to Eve'],
  ])
  // Eve's call now looks like one whose outcome nobody learnt.
  store.toolJournal.finish(first[3]!.id, 'unknown')

  // Journal entries are looked up by root run. Without a shared root the second run would find
  // none of the first and send everything again.
  vi.spyOn(store.runRecovery, 'root').mockReturnValue(runId!)
  sent.length = 0
  // The first call has its keys in another order, which must not make it a different call.
  left = [{ tool: 'send', input: { text: 'Hi', to: 'Ada' } }, ...calls.slice(1), calls[0]!, calls[3]!]
  const before = bot.server.requests.length
  await bot.ask('Go on')
  const done = words.done('Sent to Ada')
  // The two entries for Ada block two calls, the failed one runs again and the unknown one is
  // blocked. Each entry answers for one repetition, so a third Ada and a second Eve are sent. The
  // slice skips the request that carries the question.
  expect(bot.server.requests.slice(before + 1).map(lastText)).toEqual([done, done, 'No such person', words.unknown, 'Sent to Ada', 'Sent to Eve'])
  expect(sent).toEqual(['nobody', 'Ada', 'Eve'])
})
