/*
 * Lets one Bot talk through a series of providers with different protocols, all played by one
 * local HTTP server that replays recorded streams. Each turn registers a provider, switches the
 * Bot to it and sends a question, which takes two requests: one answered with tool calls, one with
 * the final text. Afterwards the history and the collected request bodies show whether each model
 * got the whole conversation.
 */
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'

import type { Api } from '#contract/providers/customProvider.ts'

import { createDataFolder, startTestBrain } from '../testBrain.ts'

/**
 * The first protocol comes again at the end, so it also has to read turns that the other three
 * wrote.
 */
const apis: readonly Api[] = ['openai-completions', 'anthropic-messages', 'google-generative-ai', 'openai-responses', 'openai-completions']

/** What a server of this protocol sends when its model calls tools, and when it thinks and answers. */
function recording(api: Api, name: string): string {
  // The captured names stay in the result, so names and bodies alternate and a body stands right
  // after its name.
  const parts = readFileSync(new URL(`../../../platform/models/recordings/${api}.sse`, import.meta.url), 'utf8').split(/^: (.*)\n\n/m)
  return parts[parts.indexOf(name) + 1] ?? ''
}

test('whatever protocol a Bot’s next model speaks, it answers next and reads the whole conversation', async () => {
  const asked: { path: string; body: string }[] = []
  let turn = 0
  const server = createServer(async (request, response) => {
    const body = await text(request)
    asked.push({ path: request.url ?? '', body })
    // The request is already counted here: the first of a turn makes the count odd and gets the
    // calls, the second gets the text.
    const answer = recording(apis[turn]!, asked.length % 2 === 1 ? 'parallel calls' : 'thinking')
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    // Some servers give calls names that others refuse.
    response.end(answer.replaceAll('Hello', `Answer ${turn}`).replaceAll(/"id":"call_/g, '"id":"functions.look_up:'))
  }).listen(0, '127.0.0.1')
  // The port is known only once the server listens.
  await once(server, 'listening')
  await using folder = await createDataFolder()
  const brain = await startTestBrain(folder.path)
  const { client } = brain
  try {
    const botId = (await client.call('bots.list'))[0]!.id
    for (const api of apis) {
      const { id: provider } = await client.call('customProviders.upsert', {
        name: `Number ${turn}`, api, baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${turn}`, models: [{ id: 'm', contextWindow: 200_000, reasoning: true }],
      })
      await client.call('bots.update', { botId, modelProvider: provider, modelId: 'm' })
      // Listens before the question is sent, so a quick end isn't missed; an error fails the test
      // at once with its code.
      const ended = Promise.race([brain.next('chat.done'), brain.next('chat.error').then(({ code }) => expect.fail(code))])
      await client.call('chat.send', { botId, text: `Question ${turn}` })
      await ended
      // The server chooses its recording by `turn`, so this waits until the reply has ended.
      turn++
    }
    expect((await client.call('chat.history', { botId })).map(({ content }) => content)).toEqual(apis.flatMap((_, index) => [`Question ${index}`, `Answer ${index}`]))
    for (const [index, { path, body }] of asked.entries()) {
      // Two requests a turn: indexes 0 and 1 belong to turn 0, 6 and 7 to turn 3, which must
      // contain turns 0 to 2.
      const now = Math.floor(index / 2)
      expect(path).toMatch(new RegExp(`^/${now}/`))
      for (let before = 0; before < now; before++) for (const word of [`Question ${before}`, `Answer ${before}`, 'tide']) expect(body, `${word} in ${now}`).toContain(word)
      expect(body).not.toContain('functions.look_up:')
    }
  } finally {
    await brain.stop()
    server.close()
  }
})
