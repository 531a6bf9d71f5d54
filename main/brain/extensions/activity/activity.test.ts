/*
 * Drives a test Bot through four tool calls and checks three views of them: the events a client
 * receives, the calls kept with the reply, and the text sent back to the model. The last call is
 * held at its permission request, so that the abort finds it still waiting.
 */
import * as z from 'zod'
import { expect, test } from 'vitest'

import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { startTestBot } from '../../testBot.ts'
import { defineTool } from '../../tools/tool.ts'

/**
 * The path is required and the schema strict, so the call with an empty input below is refused as
 * invalid_tool_input.
 */
const options = { schema: z.strictObject({ path: z.string() }), description: '', attributes: { readOnly: true } }

test('tool calls are shown as they go and stored with their outcome, and no secret with them', async () => {
  const waiting = Promise.withResolvers<void>()
  const tools = {
    print: defineTool(options, () => async (_, { update }) => {
      // The key is split over two updates: the first may show just 'half ', and the rest is held
      // until the second completes it as '[REDACTED] more'.
      update('half sk-0123456789')
      update('abcdefghij more')
      return 'all sk-0123456789abcdefghij'
    }),
    fail: defineTool(options, () => async () => { throw new Error('No paper') }),
    ask: defineTool({ ...options, policy: { category: 'read_file', operation: 'read' } }, () => async () => 'never'),
  }
  const permissions = defineService((brain) => {
    runs(brain).authorize = () => {
      waiting.resolve()
      // A promise that never settles keeps the ask call undecided until the run is aborted.
      return new Promise(() => {})
    }
    return {}
  }, { isFirst: true })
  await using bot = await startTestBot({ tools: { tools }, services: { permissions } })
  const events: unknown[] = []
  bot.brain.client.on('chat.tool', ({ tool, phase, output, status }) => events.push([tool, phase, output ?? status]))
  const calls = [
    { tool: 'print', input: { path: 'a sk-0123456789abcdefghij\nb' } }, { tool: 'fail', input: { path: 'c' } }, { tool: 'fail', input: {} }, { tool: 'ask', input: { path: 'd' } },
  ]
  bot.server.answer = () => [calls.shift() ?? 'Done']

  // Not awaited yet, because the reply cannot end before the abort below.
  const reply = bot.ask('Print')
  await waiting.promise
  const [question] = await bot.brain.client.call('chat.history', { botId: bot.id })
  await bot.brain.client.call('chat.abort', { runId: question?.runId ?? '' })
  expect((await reply).tools).toMatchObject([
    { tool: 'print', summary: 'a [REDACTED]', status: 'done' },
    { tool: 'fail', summary: 'c', status: 'error' },
    { tool: 'fail', summary: '', status: 'error', denialReason: 'invalid_tool_input' },
    { tool: 'ask', summary: 'd', status: 'aborted' },
  ])
  expect(events).toEqual([
    ['print', 'start', undefined], ['print', 'output', 'half '], ['print', 'output', '[REDACTED] more'], ['print', 'end', 'done'],
    ['fail', 'start', undefined], ['fail', 'end', 'error'],
    ['fail', 'start', undefined], ['fail', 'end', 'error'],
    ['ask', 'start', undefined], ['ask', 'end', 'aborted'],
  ])
  // Each request takes one call from the list, so the second carries print's result and the third
  // the first failure.
  expect(bot.server.requests[1]?.messages.at(-1)?.content).toMatch(/^all \[REDACTED\]\n/)
  expect(bot.server.requests[2]?.messages.at(-1)?.content).toBe('No paper')
})
