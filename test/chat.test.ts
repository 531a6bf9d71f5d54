/*
 * Talks to a running owner over its socket, without a window, and then kills its processes in the
 * middle of a reply. A second owner on the same data folder must show the whole conversation and
 * go on with it. `setUpModel` has to come before the first `ask`, because it makes the Bot that
 * gets the messages.
 */
import { expect, test } from 'vitest'

import { attachClient, type Client } from './client.ts'
import { lastText, startModelServer, testModel, texts } from './modelServer.ts'
import { createDataFolder, startOwner } from './owner.ts'

/** Gives the program its first model, as a person does who has a model server without a key. */
async function setUpModel({ brain }: Client, baseUrl: string): Promise<string> {
  const models = [{ id: testModel }]
  const { id: provider } = await brain.call('customProviders.upsert', { name: 'Mine', baseUrl, api: 'openai-completions', models })
  // The default model names its provider by the id that the call before returned, so the two can't
  // change places.
  await brain.call('settings.set', { initializeMainBot: true, defaultModel: { provider, id: testModel, thinkingLevel: 'off' } })
  const [bot] = await brain.call('bots.list')
  return bot?.id ?? expect.fail('There is no main Bot')
}

/** Sends a message and waits for the end of the reply; gives the pieces in which it came. */
async function ask({ brain }: Client, botId: string, text: string): Promise<string[]> {
  const pieces: string[] = []
  // Both listeners are in place before the message is sent, so that even a very quick reply is
  // heard from its first piece to its end.
  const stop = brain.on('chat.delta', (delta) => pieces.push(delta.text))
  const done = new Promise((resolve) => brain.on('chat.done', resolve))
  await brain.call('chat.send', { botId, text })
  await done
  stop()
  return pieces
}

test('a Bot answers over the owner\'s socket, and a hard end of everything loses nothing', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  await using first = startOwner(folder.path)
  using client = await attachClient(folder.path)
  const botId = await setUpModel(client, server.baseUrl)
  // The server cuts its echo after each space, and the pieces must arrive as they were sent,
  // neither joined nor split.
  expect(await ask(client, botId, 'Good morning')).toEqual(['You said: ', 'Good ', 'morning'])

  const begun = Promise.withResolvers<void>()
  server.answer = async function* (request) {
    yield `About ${lastText(request)}: `
    // This promise never settles, so the reply stays open after its first piece and the kill
    // surely comes in the middle of it.
    await new Promise(() => {})
  }
  client.brain.on('chat.delta', () => begun.resolve())
  await client.brain.call('chat.send', { botId, text: 'the sea' })
  await begun.promise
  // SIGKILL can't be caught, so neither process gets to save anything on its way out. What the
  // next owner finds was stored before.
  for (const pid of [client.descriptor.utilityPid, first.pid]) if (pid) process.kill(pid, 'SIGKILL')
  // The first owner must be gone before another starts on the same folder.
  await first.ended

  await using second = startOwner(folder.path)
  using again = await attachClient(folder.path)
  expect(await again.brain.call('chat.history', { botId })).toMatchObject([
    { role: 'user', content: 'Good morning', status: 'done' },
    { role: 'assistant', content: 'You said: Good morning', status: 'done' },
    { role: 'user', content: 'the sea', status: 'done' },
    { role: 'assistant', status: 'aborted', usage: { stopReason: 'interrupted' } },
  ])
  server.answer = () => ['Welcome back']
  expect(await ask(again, botId, 'Are you there?')).toEqual(['Welcome back'])
  // The last request to the model shows what the Bot still knows: messages from before the kill
  // have to be in it.
  const remembered = texts(server.requests.at(-1)!)
  expect(remembered).toEqual(expect.arrayContaining(['Good morning', 'the sea', 'Are you there?']))
  await again.control({ type: 'stop-service' })
  expect(await second.ended).toBe(0)
})
