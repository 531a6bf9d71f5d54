/*
 * Takes a conversation past the length at which the hint appears, then compacts it once into a new
 * topic and once in place. The model server is scripted, and its recorded requests show what the
 * model gets to read afterwards.
 */
import { expect, test } from 'vitest'

import { testModel, texts } from '../../../../test/modelServer.ts'
import { startTestBot } from '../../testBot.ts'
import { compaction as words } from '../../words/compaction.ts'

test('a long conversation is told of, and goes on from a summary in its topic or in a new one', async () => {
  await using bot = await startTestBot()
  const { client } = bot.brain
  const { defaultModel } = await client.call('settings.get')
  // With this window a conversation is long from 50,000 tokens on, and its file isn't even opened
  // below 150,000 bytes.
  await client.call('customProviders.upsert', {
    id: defaultModel?.provider, name: 'Mine', baseUrl: bot.server.baseUrl, api: 'openai-completions', models: [{ id: testModel, contextWindow: 100_000 }],
  })
  // A request for a summary is told from a chat by its first message.
  bot.server.answer = ({ messages }) => [messages[0]?.content === words.instructions ? 'They like tea' : 'Yes']
  const { conversationId } = await bot.ask('I like tea')
  const topic = { botId: bot.id, conversationId }
  expect(await client.call('chat.contextHint', topic)).toEqual({ show: false })
  await bot.ask('word '.repeat(18_000))
  // Each message has 90,000 characters, so it takes both to pass the 150,000 bytes.
  await bot.ask('word '.repeat(18_000))
  expect(await client.call('chat.contextHint', topic)).toEqual({ show: true })
  await client.call('chat.contextHint', { ...topic, dismiss: true })
  expect(await client.call('chat.contextHint', topic)).toEqual({ show: false })
  // A topic keeps one dismissal, tied to a model. This one replaces that for the current model, so
  // the hint returns.
  await client.call('chat.contextHint', { ...topic, dismiss: true, modelProvider: 'other', modelId: 'model' })
  expect(await client.call('chat.contextHint', topic)).toEqual({ show: true })

  const request = { ...topic, requestId: crypto.randomUUID(), fork: true }
  // The second call finds the first under its request id and shares its result, so no second topic
  // is made.
  const [forked, repeated] = await Promise.all([client.call('chat.compact', request), client.call('chat.compact', request)])
  expect(repeated).toEqual(forked)
  expect(await client.call('chat.history', { botId: bot.id, topicId: forked.conversationId })).toMatchObject([{ role: 'assistant', content: 'They like tea' }])
  await bot.ask('What do I like?')
  const lastTexts = () => texts(bot.server.requests.at(-1)!).join('\n')
  expect(lastTexts()).toMatch(/They like tea[^]*What do I like\?$/)
  // The summary is both a stored message and the start of the new session, yet must reach the
  // model once.
  expect(lastTexts().match(/They like tea/g)).toHaveLength(1)

  await client.call('chat.compact', { ...topic, requestId: crypto.randomUUID(), fork: false })
  // No dismissal hides the hint here, so the context itself must have dropped below the limit.
  expect(await client.call('chat.contextHint', topic)).toEqual({ show: false })
  const done = bot.brain.next('chat.done')
  await client.call('chat.send', { botId: bot.id, topicId: conversationId, text: 'And now?' })
  await done
  expect(lastTexts()).toMatch(/They like tea[^]*And now\?$/)
  // The two long messages alone make 180,000 characters, so they can't both have been sent.
  expect(lastTexts().length).toBeLessThan(150_000)
})
