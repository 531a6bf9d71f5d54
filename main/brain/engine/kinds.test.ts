/*
 * Starts runs against a local model server in a fresh test brain and checks how they begin, end
 * and report. Before each test the setup builds a brain, registers the server as a provider and
 * keeps a minimal request for the main Bot, which the tests spread and change. A started run is
 * followed through its `ended` promise, then compared with the stored run, the stored messages and
 * the requests that the server received.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import * as z from 'zod'

import { userText } from '#platform/models/message.ts'
import { createBot, createGroup, createRun } from '#store/testStore.ts'

import { type ModelServer, startModelServer, testModel } from '../../../test/modelServer.ts'
import { type Brain, defineService } from '../brain.ts'
import { defineExtension } from '../extensions/extension.ts'
import { createDataFolder, startTestBrain, type TestBrain } from '../testBrain.ts'
import { defineTool } from '../tools/tool.ts'
import { beginReply } from './chatOutlet.ts'
import { silentOutlet } from './outlet.ts'
import type { RunRequest } from './runContext.ts'
import { runs } from './runs.ts'

let server: ModelServer
let folder: Awaited<ReturnType<typeof createDataFolder>>
let running: TestBrain
let brain: Brain
/**
 * Without `request` its result is the same text each time; with a changing number no two calls are
 * alike. The limit tests need both.
 */
const echo = defineTool(
  { description: 'Repeats', schema: z.object({ request: z.number().optional() }), attributes: { readOnly: true } },
  () => async ({ request }) => `${request}`,
)
/** What a wake of the main Bot needs at least. */
let wake: RunRequest

beforeEach(async () => {
  server = await startModelServer()
  folder = await createDataFolder()
  // The `access` service is there to hand out the brain itself, since the tests call the store and
  // `runs` directly and not only through the client.
  running = await startTestBrain(folder.path, {
    services: { access: defineService((owner) => (brain = owner), { isFirst: true }) },
    tools: { test: { echo } },
    extensions: {
      patience: defineExtension((api, _, run) => {
        // The check of the kind keeps this from ending the `subtask` runs below, which have to
        // reach their own limits.
        api.on('turn_end', () => {
          if (run.request.kind === 'wake' && run.session.entries.length > 4) run.finish('had_enough')
        })
      }),
    },
  })
  const { id: provider } = await running.client.call('customProviders.upsert', {
    name: 'Mine', baseUrl: server.baseUrl, api: 'openai-completions', models: [{ id: testModel }],
  })
  // The main Bot is read from the store right after this, so the setting that creates it has to
  // come first.
  await running.client.call('settings.set', { initializeMainBot: true, defaultModel: { provider, id: testModel, thinkingLevel: 'off' } })
  const bot = brain.store.bots.getMain()
  if (!bot) throw new Error('No Bot')
  const topicId = brain.store.topics.currentDm(bot.id).id
  wake = { kind: 'wake', bot, topicId, input: [{ message: userText('The timer rang') }], outlet: silentOutlet }
})
// Torn down in the reverse order: the brain stops before the folder and the server that it uses go
// away.
afterEach(async () => {
  await running.stop()
  await folder[Symbol.asyncDispose]()
  await server[Symbol.asyncDispose]()
})

test('a run that nobody watches says nothing to the pages and its text to its caller', async () => {
  const events: string[] = []
  for (const event of ['chat.message', 'chat.delta', 'chat.status', 'chat.done'] as const) running.client.on(event, () => events.push(event))
  const ended = new Promise((resolve) => runs(brain).onEnded(resolve))
  const run = runs(brain).start({
    ...wake,
    cause: { automatic: true, triggerKey: 'timer:1' },
    prompt: (sections) => sections.set('timer', 'You were woken by a timer.'),
    // No tool is offered, so the request to the model carries no `tools` at all.
    offers: () => false,
  })
  expect(await run.ended).toMatchObject({ status: 'done', stopReason: 'stop', text: 'You said: The timer rang' })
  expect(await ended).toMatchObject({ run: { id: run.id }, result: { status: 'done' } })
  // The run is found by its trigger key, and it names no message because the silent outlet keeps
  // none.
  expect(brain.store.runs.trigger('timer:1')).toMatchObject({ id: run.id, kind: 'wake', automatic: true, status: 'done', messageId: null })
  expect(server.requests[0]?.messages[0]?.content).toContain('You were woken by a timer.')
  expect(server.requests[0]?.tools).toBeUndefined()
  // A round trip through the same client leaves time for events to arrive; without it the list
  // could be empty merely because it was read too early.
  await running.client.call('chat.history', { botId: wake.bot.id })
  expect(events).toEqual([])
})

test('a run begins once its caller\'s transaction has committed, and never when that failed', async () => {
  const { database } = brain.store
  expect(() => database.transaction(() => {
    runs(brain).start({ ...wake, cause: { triggerKey: 'undone' } })
    throw new Error('undone')
  })).toThrow('undone')
  const run = database.transaction(() => {
    const started = runs(brain).start(wake)
    // Inside the transaction the run has an id but isn't live yet.
    expect(runs(brain).find(started.id)).toBeUndefined()
    return started
  })
  await run.ended
  expect(brain.store.runs.trigger('undone')).toBeUndefined()
  // The one request belongs to the second run; the one that was rolled back never reached the
  // model.
  expect(server.requests).toHaveLength(1)
})

test('a stored run that still waits is taken up by its id', async () => {
  const { bot, topicId } = wake
  const { id } = createRun(brain.store, { botId: bot.id, conversationId: topicId, kind: 'chat' })
  expect(await runs(brain).start({ ...wake, id }).ended).toMatchObject({ status: 'done' })
  // The request said `wake`, yet the run keeps the kind with which it was stored.
  expect(brain.store.runs.get(id)).toMatchObject({ kind: 'chat', status: 'done' })
})

test('members of a group answer in its topic side by side', async () => {
  const other = createBot(brain.store, 'Ann', { modelProvider: wake.bot.modelProvider, modelId: wake.bot.modelId })
  const { groupId, topicId } = createGroup(brain.store, [wake.bot, other])
  const both = Promise.withResolvers<void>()
  // No answer begins until both requests are in. If the members took turns, the first would wait
  // for a second request that never comes, and the test would time out.
  server.answer = async function* () {
    if (server.requests.length === 2) both.resolve()
    await both.promise
    yield 'Here'
  }
  const done: unknown[] = []
  running.client.on('chat.done', (event) => done.push(event))
  // `beginReply` throws for a run without a message, so each run gets its own `messageId`.
  const started = [wake.bot, other].map((bot) => runs(brain).start({
    ...wake, kind: 'chat', bot, topicId, cause: { groupId }, messageId: crypto.randomUUID(), outlet: (run) => beginReply(brain, run),
  }))
  await Promise.all(started.map(({ ended }) => ended))
  expect(brain.store.messages.list(topicId)).toMatchObject(started.map(({ botId }) => ({ botId, content: 'Here', status: 'done' })))
  await running.client.call('bots.list')
  expect(done).toMatchObject([{ groupId, conversationId: topicId }, { groupId }])
})

test('an extension can end a run before its model does', async () => {
  // Each answer calls a tool again, so the model would never stop by itself and `had_enough` can
  // come only from the extension.
  server.answer = () => ['Next', { tool: 'read_file', input: { path: 'a' } }]
  const run = runs(brain).start(wake)
  expect(await run.ended).toMatchObject({ status: 'done', stopReason: 'had_enough' })
  expect(brain.store.runs.get(run.id)).toMatchObject({ status: 'done', stopReason: 'had_enough' })
})

// Each case avoids the other limits. The first asks for paths 1, 2, 3 and so on, so its failing
// calls differ; the second sends the same call each time; the third sends a new number with each
// call and stops after its 3 allowed requests.
test.each([
  ['asks without end', {}, (request: number) => [{ tool: 'read_file', input: { path: `${request}` } }], 'repeated_tool_failure', 20],
  ['repeats itself', {}, () => [{ tool: 'echo', input: {} }], 'repeated_operation', 10],
  ['uses up its limits', { modelRequests: 3 }, (request: number) => [{ tool: 'echo', input: { request } }], 'budget_exhausted', 3],
])('a run whose model %s ends', async (_, limits, answer, code, requests) => {
  server.answer = () => answer(server.requests.length)
  const run = runs(brain).start({ ...wake, limits, kind: 'subtask' })
  expect(await run.ended).toMatchObject({ status: 'error', code })
  expect(server.requests).toHaveLength(requests)
})
