/*
 * Has a bot read five long pages with a context window they outgrow, and checks that a summary
 * replaces the early ones without holding up the run.
 */
import * as z from 'zod'
import { expect, test } from 'vitest'

import { testModel, texts } from '../../../../test/modelServer.ts'
import { startTestBot } from '../../testBot.ts'
import { defineTool } from '../../tools/tool.ts'
import { compaction as words } from '../../words/compaction.ts'

test('a summary is written while a tool works, and takes the place of what went before it', async () => {
  const summarized = Promise.withResolvers<void>()
  const read = defineTool({ schema: z.strictObject({ page: z.int() }), description: '', attributes: { readOnly: true } }, () => async ({ page }) => {
    // Page 4 isn't returned until the model has been asked for a summary, so the test can only
    // finish if that happens while the tool is at work.
    if (page === 4) await summarized.promise
    return `Page ${page} ${'word '.repeat(29_000)}`
  })
  await using bot = await startTestBot({ tools: { read: { read } } })
  // Large enough that the tools, of which there are more each day, hardly count.
  const { client } = bot.brain
  const { defaultModel } = await client.call('settings.get')
  await client.call('customProviders.upsert', {
    id: defaultModel?.provider, name: 'Mine', baseUrl: bot.server.baseUrl, api: 'openai-completions', models: [{ id: testModel, contextWindow: 200_000 }],
  })
  let page = 0
  bot.server.answer = ({ messages }) => {
    // A request for a summary is known by its first message, and any other gets the next page or
    // the end.
    if (messages[0]?.content !== words.instructions) return page < 5 ? [{ tool: 'read', input: { page: ++page } }] : ['Done']
    summarized.resolve()
    return ['They read three pages']
  }
  expect(await bot.ask('Read them all')).toMatchObject({ content: 'Done', status: 'done' })
  const [, summary = '', ...steps] = texts(bot.server.requests.at(-1)!)
  expect(summary).toMatch(/They read three pages.*Read them all$/s)
  expect(steps.map((text) => text.slice(0, 6))).toEqual(['Page 4', '[Refer', '[Run s', 'Page 5'])
  // Five requests that read a page, one that answers Done and one for the summary.
  expect(bot.server.requests).toHaveLength(7)
})
