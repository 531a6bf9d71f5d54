/*
 * Lets a scripted model call a deferred tool before and after loading its group, and checks which
 * tools each request offers. A second question then shows which groups are carried over to the
 * next run.
 */
import * as z from 'zod'
import { expect, test } from 'vitest'

import { lastText } from '../../../../test/modelServer.ts'
import { startTestBot } from '../../testBot.ts'
import { defineTool } from '../../tools/tool.ts'

const deferred = (group: string) =>
  defineTool({ group, exposure: 'deferred', schema: z.strictObject({}), description: group, attributes: { readOnly: true } }, () => async () => `From ${group}`)

test('a Bot loads tools by their groups, and its next run begins with those that it used', async () => {
  const sea = { tide: deferred('sea'), wave: deferred('sea'), cloud: deferred('sky') }
  await using bot = await startTestBot({ tools: { sea } })
  const { server } = bot
  const all = ['tool_discover', 'tide', 'wave', 'cloud']
  // One list for each request, narrowed to the four names at stake, so that other tools a Bot has
  // don't matter.
  const offered = () => server.requests.map(({ tools = [] }) => tools.map((tool) => tool.function.name).filter((name) => all.includes(name)))

  const calls = [{ tool: 'tide', input: {} }, { tool: 'tool_discover', input: { groups: ['sea', 'sky'] } }, { tool: 'tide', input: {} }]
  server.answer = () => [calls.shift() ?? 'Done']
  await bot.ask('How high is it?')
  expect(server.requests.map(lastText)).toEqual([
    'How high is it?', 'There is no tool named tide.', 'You can now call tide, wave, cloud.', 'From sea',
  ])
  expect(offered()).toEqual([['tool_discover'], ['tool_discover'], all, all])

  await bot.ask('And now?')
  // The first run made four requests. It loaded both groups but called only `tide`, so `sea` comes
  // back and `cloud` doesn't.
  expect(offered().slice(4)).toEqual([['tool_discover', 'tide', 'wave']])
})
