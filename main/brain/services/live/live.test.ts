/*
 * Follows one reply with a tool call from start to end and compares what the desktop is told. The
 * tool blocks on a promise until the activity with its step has arrived, so that state lasts long
 * enough to be reported.
 */
import { expect, test } from 'vitest'
import * as z from 'zod'

import type { LiveActivity } from '#contract/runtime/liveActivity.ts'

import { startTestBot } from '../../testBot.ts'
import { defineTool } from '../../tools/tool.ts'

test('the desktop learns what each Bot does, and when nothing goes on any more', async () => {
  const held = Promise.withResolvers<void>()
  const look = defineTool({ description: '', schema: z.strictObject({ path: z.string(), note: z.string() }), attributes: { readOnly: true } }, () => async () => {
    await held.promise
    return 'Seen'
  })
  await using bot = await startTestBot({ tools: { look: { look } } })
  const { client } = bot.brain
  const counts: number[] = []
  const phases: unknown[] = []
  const busy = Promise.withResolvers<LiveActivity>()
  const idle = Promise.withResolvers<void>()
  client.on('runtime.activeRuns', ({ count }) => counts.push(count))
  client.on('chat.activity', (event) => phases.push('tool' in event ? [event.phase, event.tool] : event.phase))
  client.on('runtime.liveActivity', (activity) => {
    // Earlier reports may lack a step, so only one that has it counts.
    if (activity.items[0]?.step) busy.resolve(activity)
    else if (activity.items.length === 0) idle.resolve()
  })
  // The first request is answered with a tool call, the one that carries its result with plain
  // text.
  bot.server.answer = (request) => [request.messages.at(-1)?.role === 'tool' ? 'Nice' : { tool: 'look', input: { path: '/secret/place/photo.png', note: 'x'.repeat(250) } }]
  const reply = bot.ask('Look at it')
  // Of the input only the file name shows, neither its folders nor the long note.
  expect((await busy.promise).items).toMatchObject([{ botName: 'Vesk', kind: 'chat', title: 'Look at it', step: 'look: photo.png', target: { botId: bot.id, tab: 'details' } }])
  held.resolve()
  await reply
  await idle.promise
  expect(counts).toEqual([1, 0])
  expect(phases).toEqual(['waiting_model', ['preparing_tool', 'look'], ['executing_tool', 'look'], 'waiting_model', 'clear'])
})
