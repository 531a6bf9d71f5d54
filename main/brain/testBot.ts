/*
 * Sets up a main Bot from end to end for a test: first a model server, then a data folder, then a
 * brain on that folder, whose client registers the server as a provider and makes its model the
 * default. The order counts, since the provider needs the server's address and the settings need
 * the id that the upsert gives back.
 */
import type { Message } from '#contract/chat/message.ts'

import { startModelServer, testModel, type ModelServer } from '../../test/modelServer.ts'
import type { Parts } from './runtime.ts'
import { createDataFolder, startTestBrain, type TestBrain } from './testBrain.ts'

/** The main Bot of a new brain, answered by a model server of the test's own. */
export interface TestBot extends AsyncDisposable {
  readonly id: string
  readonly brain: TestBrain
  readonly server: ModelServer
  readonly dataDir: string
  /** Sends a message and gives the reply once it has ended. */
  ask(text: string): Promise<Message>
}

/** `parts` stand beside the brain's own. */
export async function startTestBot(parts?: Partial<Parts>): Promise<TestBot> {
  const server = await startModelServer()
  const folder = await createDataFolder()
  const brain = await startTestBrain(folder.path, parts)
  const { client } = brain
  const { id: provider } = await client.call('customProviders.upsert', {
    name: 'Mine', baseUrl: server.baseUrl, api: 'openai-completions', models: [{ id: testModel }],
  })
  await client.call('settings.set', { initializeMainBot: true, defaultModel: { provider, id: testModel, thinkingLevel: 'off' } })
  const id = (await client.call('bots.list'))[0]?.id ?? ''
  return {
    id,
    brain,
    server,
    dataDir: folder.path,
    async ask(text) {
      // Listens before it sends, so that even a reply that ends at once is seen. Neither event is
      // matched to the message, so a test asks one thing at a time.
      const ended = Promise.race([brain.next('chat.done'), brain.next('chat.error')])
      const { assistantMessageId } = await client.call('chat.send', { botId: id, text })
      await ended
      const reply = (await client.call('chat.history', { botId: id })).find((message) => message.id === assistantMessageId)
      if (!reply) throw new Error('No reply')
      return reply
    },
    async [Symbol.asyncDispose]() {
      // The brain stops first, as it still works with the folder and the server until then.
      await brain.stop()
      await folder[Symbol.asyncDispose]()
      await server[Symbol.asyncDispose]()
    },
  }
}
