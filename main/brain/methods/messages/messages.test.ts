import { expect, test } from 'vitest'

import { messageForward } from '#contract/chat/forward.ts'

import { texts } from '../../../../test/modelServer.ts'
import { startTestBot } from '../../testBot.ts'

test('messages are handed on once, and only as they were looked at', async () => {
  await using bot = await startTestBot()
  const { client } = bot.brain
  const answer = await bot.ask('Where to?')
  const { conversationId } = answer
  const history = await client.call('chat.history', { botId: bot.id })
  const source = { conversationId, messageIds: history.map(({ id }) => id).toReversed() }
  const { hash, count, previewForward } = await client.call('messages.selection', source)
  expect([count, previewForward.messages.map(({ text }) => text)]).toEqual([2, ['Where to?', answer.content]])

  bot.server.answer = () => ['They look for a place']
  const summary = await client.call('messages.handoff', { ...source, language: 'en' })
  expect(summary).toEqual({ text: 'They look for a place', limited: false, sourceCount: 2 })
  const transfer = { ...source, handoffSummary: summary.text, requestId: crypto.randomUUID(), selectionHash: hash, destination: { kind: 'bot' as const, botId: bot.id }, note: 'Go on' }
  await expect(client.call('messages.transfer', { ...transfer, selectionHash: '0'.repeat(64) })).rejects.toThrow('message_selection_changed')
  expect(await client.call('messages.transferStatus', { requestId: transfer.requestId })).toBeNull()
  const replied = new Promise((resolve) => client.on('chat.done', resolve))
  const receipt = await client.call('messages.transfer', transfer)
  expect(await client.call('messages.transfer', transfer)).toEqual(receipt)
  expect(receipt.conversationId).not.toBe(conversationId)
  await replied
  const received = await client.call('chat.history', { botId: bot.id, topicId: receipt.conversationId })
  expect(received.map(({ role }) => role)).toEqual(['user', 'assistant'])
  expect(received[0] && messageForward(received[0])).toMatchObject({ messageCount: 2, note: 'Go on' })
  const [request] = bot.server.requests.slice(-1)
  expect(request && texts(request).at(-1)).toMatch(/> Where to\?[^]*They look for a place[^]*Go on$/)
})

test('a message is translated by its Bot’s model or the one for small tasks, and stays as it is', async () => {
  await using bot = await startTestBot()
  const { client } = bot.brain
  const { id: messageId, conversationId, content } = await bot.ask('Hello')
  bot.server.answer = () => ['你说：', '你好']
  expect(await client.call('messages.translate', { conversationId, messageId, language: 'zh' })).toEqual({ language: 'zh', text: '你说：你好' })
  const { defaultModel } = await client.call('settings.get')
  await client.call('settings.set', { auxiliaryModel: { provider: defaultModel!.provider, id: 'for-small-tasks' } })
  await client.call('messages.translate', { conversationId, messageId, language: 'zh' })
  expect(bot.server.requests.map(({ model }) => model)).toEqual([defaultModel!.id, defaultModel!.id, 'for-small-tasks'])
  expect((await client.call('chat.history', { botId: bot.id })).at(-1)?.content).toBe(content)
  await expect(client.call('messages.translate', { conversationId: bot.id, messageId, language: 'zh' })).rejects.toThrow('unknown_message')
})
