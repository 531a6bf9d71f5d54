/*
 * Runs retries from end to end: a scripted model server has the Bot write files, the client then
 * previews and starts a retry, and the tests look at the files, topics and messages that result. A
 * service added for the tests lets tool calls through and hands out the brain's store, so that a
 * retry can also be stored without being carried out. Bot, home folder and store are shared
 * variables, set anew before each test.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import { realTarget } from '#platform/base/realTarget.ts'
import type { Store } from '#store/store.ts'

import { texts } from '../../../../test/modelServer.ts'
import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { startTestBrain } from '../../testBrain.ts'
import { noLeave } from '../../tools/wants.ts'

let bot: TestBot
let home: string
let store: Store
/**
 * Catches the store while the brain is being built. The path function reads home when a tool asks,
 * so home may be set after the Bot has started.
 */
const allowAll = defineService((brain) => {
  store = brain.store
  runs(brain).authorize = async () => ({ allow: true, leave: { ...noLeave, path: (wanted) => realTarget(join(home, wanted)) } })
  return {}
}, { isFirst: true })
beforeEach(async () => {
  bot = await startTestBot({ services: { ztest: allowAll } })
  home = join(await realTarget(bot.dataDir), 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
})
afterEach(() => bot[Symbol.asyncDispose]())

/** Lets the Bot write files, and gives the question. */
async function ask(text: string, files: Record<string, string>) {
  // Each request to the model takes one file from this list, and an empty list gives the closing
  // text. Two files therefore take three requests.
  const left = Object.entries(files)
  bot.server.answer = () => {
    const [path, content] = left.shift() ?? []
    return [path === undefined ? `Done: ${text}` : { tool: 'write_file', input: { path, content } }]
  }
  const { conversationId } = await bot.ask(text)
  const history = await bot.brain.client.call('chat.history', { botId: bot.id })
  // The last message of the user is the one just sent, and so the one to retry from.
  return { botId: bot.id, conversationId, messageId: history.findLast(({ role }) => role === 'user')?.id ?? '' }
}

test('a conversation begins anew from a message once, with the files of then and what the Bot knew', async () => {
  const { client } = bot.brain
  await writeFile(join(home, 'mine'), 'old')
  await ask('First', { a: '1' })
  // Overwrites a file of the turn before and one of the person, and creates a third, so that the
  // retry meets three kinds of change.
  const source = await ask('Second', { a: '2', mine: 'changed', b: 'new' })
  await ask('Third', { a: '3' })
  await writeFile(join(home, 'mine'), 'by hand')

  const { hash, ...preview } = await client.call('chat.retryPreview', source)
  // The two are a and b. Two runs wrote a, but paths are counted once, and mine was edited by hand
  // since.
  expect(preview).toEqual({ restoreFiles: true, fileCount: 2 })
  const request = { ...source, requestId: crypto.randomUUID(), hash, confirmed: true as const }
  // Refused before anything is stored, so the same requestId can still be used below.
  await expect(client.call('chat.retryFromMessage', { ...request, hash: '0'.repeat(64) })).rejects.toThrow('retry_changed')
  // Both calls get past the first lookup before a retry exists. The second lookup in start makes
  // them share one.
  const [receipt, repeated] = await Promise.all([client.call('chat.retryFromMessage', request), client.call('chat.retryFromMessage', request)])
  expect(receipt).toMatchObject({ state: 'done', conversationId: expect.any(String) })
  expect([repeated, await client.call('chat.retryStatus', { ...source, requestId: request.requestId })]).toEqual([receipt, receipt])
  // The source topic and one new topic: the repeated call began no other.
  expect(await client.call('topics.list', { botId: bot.id })).toHaveLength(2)
  // The third run is undone first, from 3 to 2, then the second, from 2 to 1.
  expect([await readFile(join(home, 'a'), 'utf8'), await readFile(join(home, 'mine'), 'utf8')]).toEqual(['1', 'by hand'])
  await expect(readFile(join(home, 'b'))).rejects.toThrow('ENOENT')

  const topic = { botId: bot.id, conversationId: receipt.conversationId ?? '' }
  expect((await client.call('chat.history', { botId: bot.id, topicId: topic.conversationId })).map(({ content }) => content)).toEqual(['First', 'Done: First'])
  expect(await client.call('chat.retryDraft', topic)).toEqual({ text: 'Second', attachments: [] })
  await ask('Second, but better', {})
  expect(await client.call('chat.retryDraft', topic)).toBeNull()
  const [last] = bot.server.requests.slice(-1)
  expect(last && texts(last).join('\n')).toMatch(/First[^]*Done: First[^]*Second, but better/)
  // The tool result of the first turn isn't among the shown messages, so it must come from the
  // branched session.
  expect(last?.messages.filter(({ role }) => role === 'tool')).toHaveLength(1)
})

test('one that a crash cut off is there after the next start', async () => {
  const source = await ask('First', { a: '1' })
  const requestId = crypto.randomUUID()
  // Stores the retry and does no more, which is how a crash right after the beginning leaves it.
  // The next brain takes it up in the constructor of Retries.
  store.retries.begin(requestId, source.messageId)
  await bot.brain.stop()
  const brain = await startTestBrain(bot.dataDir)
  try {
    await expect.poll(() => brain.client.call('chat.retryStatus', { ...source, requestId })).toMatchObject({ state: 'done' })
    const { conversationId = '' } = await brain.client.call('chat.retryStatus', { ...source, requestId })
    expect(await brain.client.call('chat.retryDraft', { botId: bot.id, conversationId })).toMatchObject({ text: 'First' })
    // The retried message itself had the file made, so putting things back removes it.
    await expect(readFile(join(home, 'a'))).rejects.toThrow('ENOENT')
  } finally {
    await brain.stop()
  }
})
