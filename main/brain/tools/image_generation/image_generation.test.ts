/*
 * Takes picture generation through its whole path against a local HTTP server that plays the image
 * provider. First no provider is set up, then one is added and draws, then the same provider
 * refuses. Approvals are granted by an event listener, and the recorded requests, approval cards
 * and audit entries show what happened in between.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'

import { expect, onTestFinished, test } from 'vitest'

import { lastText } from '../../../../test/modelServer.ts'
import { startTestBot } from '../../testBot.ts'

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='

test('a Bot has a picture made once the person agreed to its price, and puts it into its reply', async () => {
  const asked: unknown[] = []
  const server = createServer((request, response) => {
    void json(request).then((body) => {
      asked.push([request.url, request.headers.authorization, body])
      // The request is recorded before the count is checked, so the first one sees 1 and gets 200,
      // while later ones get 402.
      response.writeHead(asked.length > 1 ? 402 : 200, { 'content-type': 'application/json' }).end(JSON.stringify({ data: [{ b64_json: PIXEL }] }))
    })
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')

  await using bot = await startTestBot()
  const { client } = bot.brain
  // With no image model set up yet, the call has to end in an error that points to the model
  // settings.
  const said: (string | { tool: string; input: object })[] = [{ tool: 'tool_discover', input: { groups: ['images'] } }, { tool: 'image_generation', input: { prompt: 'A boat' } }]
  const stop = client.on('approval.requested', ({ id }) => void client.call('approvals.resolve', { id, decision: 'allow', remember: false }))
  bot.server.answer = () => [said.shift() ?? 'I can’t']
  expect((await bot.ask('Draw a boat')).tools?.at(-1)).toMatchObject({ status: 'error', settingsAction: { kind: 'open_settings', page: 'models' } })
  // Removes this listener before the next one is added; otherwise both would resolve the same
  // approval.
  stop()

  const { id: provider } = await client.call('customProviders.upsert', {
    name: 'Painter', baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`, api: 'openai-completions', apiKey: 'sk-0123456789abcdef', models: [],
    imageApi: 'openai-images', imageModels: [{ id: 'brush', modes: ['text-to-image'] }],
  })
  // The new model must be listed as available before the Bot is asked again; recipient is the host
  // taken from baseUrl.
  expect(await client.call('models.images', { availableOnly: true })).toMatchObject([{ provider, id: 'brush', recipient: '127.0.0.1' }])

  const cards: string[] = []
  client.on('approval.requested', ({ id, explanation = [] }) => {
    // Collects the reason codes of each approval, so that the test can tell one card from several.
    cards.push(explanation.map(({ code }) => code).join())
    void client.call('approvals.resolve', { id, decision: 'allow', remember: false })
  })
  const draw = () => {
    const said = [{ tool: 'tool_discover', input: { groups: ['images'] } }, { tool: 'image_generation', input: { prompt: 'A boat' } }]
    bot.server.answer = (request) => [said.shift() ?? lastText(request)]
    return bot.ask('Draw a boat')
  }
  const reply = await draw()
  expect(reply.attachments).toMatchObject([{ kind: 'image', name: 'image-1.png', mimeType: 'image/png' }])
  // Exactly one request has arrived, which also proves that the attempt without a provider sent
  // nothing.
  expect(asked).toEqual([['/v1/images/generations', 'Bearer sk-0123456789abcdef', { model: 'brush', prompt: 'A boat', n: 1, response_format: 'b64_json' }]])
  // One picture asks for one approval, and the reason given is its price.
  expect(cards).toEqual([expect.stringContaining('paid_generation_confirmation')])
  const failed = await draw()
  // The status 402 reaches the model as the reason billing, and no attachment is left behind.
  expect(failed.content).toContain('(billing)')
  expect(failed.attachments ?? []).toEqual([])
  // The failure comes first although it happened last: the list runs from new to old.
  expect(await client.call('audit.list', { kind: 'image.finished' })).toMatchObject([{ detail: { reasonCode: 'billing', imageCount: 0 } }, { detail: { reasonCode: 'done', imageCount: 1 } }])
})
