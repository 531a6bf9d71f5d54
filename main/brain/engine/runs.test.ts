/*
 * Runs a whole brain against a scripted model server and judges it from outside: by the events its
 * client hears, the history it returns, the requests that reached the server and what it logged.
 * Each test gets its own Bot, data directory and server, and replaces `server.answer` when the
 * echoing default won't do. Promises for events are mostly taken before the step that causes them,
 * so that a quick event isn't missed. Some tests also open the same database through a second
 * store, to change or read what the client can't reach.
 */
import { readFile, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { RunsRepo } from '#store/runs/runsRepo.ts'
import { openStore } from '#store/store.ts'
import { createRun } from '#store/testStore.ts'

import { lastText, testModel, texts, type ModelServer } from '../../../test/modelServer.ts'
import { Network } from '../services/network/network.ts'
import { startTestBot, type TestBot } from '../testBot.ts'
import { startTestBrain, type TestBrain } from '../testBrain.ts'

let bot: TestBot
/**
 * Tests that restart the brain assign the new one here, so that `afterEach` stops the one that is
 * running and not the one that is long gone.
 */
let brain: TestBrain
let server: ModelServer
let botId: string

beforeEach(async () => {
  bot = await startTestBot()
  ;({ brain, server, id: botId } = bot)
})
afterEach(async () => {
  await brain.stop()
  await bot[Symbol.asyncDispose]()
})

const history = () => brain.client.call('chat.history', { botId })
const send = (text: string, more = {}) => brain.client.call('chat.send', { botId, text, ...more })
/** A reply that says its first word and goes on when the test lets it. */
function heldReply() {
  // One promise serves all requests to this answer: once resolved, later ones run straight
  // through. A test that never resolves it has to end its run by a stop.
  const held = Promise.withResolvers<void>()
  server.answer = async function* (request) {
    yield 'Well, '
    await held.promise
    yield lastText(request)
  }
  return held
}

test('a message is answered piece by piece, stored and remembered', async () => {
  expect(await brain.client.call('bots.list')).toMatchObject([{ name: 'Vesk', isMain: true, modelId: testModel }])
  const pieces: string[] = []
  brain.client.on('chat.delta', ({ text }) => pieces.push(text))
  const done = brain.next('chat.done')
  const sent = await send('Hello you')
  expect(await done).toMatchObject({ runId: sent.runId, messageId: sent.assistantMessageId, stopReason: 'stop' })
  // None of these pieces ends in what may begin a secret, so the redactor passes each on as it
  // came.
  expect(pieces).toEqual(['You said: ', 'Hello ', 'you'])
  expect(await history()).toMatchObject([
    { id: sent.userMessageId, role: 'user', content: 'Hello you', status: 'done' },
    { id: sent.assistantMessageId, role: 'assistant', content: 'You said: Hello you', status: 'done', usage: { chatReplyTo: sent.userMessageId } },
  ])

  const again = brain.next('chat.done')
  await send('And now?')
  await again
  // Only the last three texts count, as the request may begin with others, such as a system
  // prompt.
  expect(texts(server.requests.at(-1)!).slice(-3)).toEqual(['Hello you', 'You said: Hello you', 'And now?'])
  expect(await brain.client.call('topics.list', { botId })).toMatchObject([{ title: 'Hello you', isCurrent: true }])
})

test('a secret that a reply says in pieces is shown and stored to nobody', async () => {
  const pieces: string[] = []
  brain.client.on('chat.delta', ({ text }) => pieces.push(text))
  // The key is cut into 's', 'k-0123456789' and 'abcdefghij', so no piece gives it away alone. The
  // last 'sk-' only looks like the beginning of one: it is held back, and has to come out with
  // 'as' at the latest when the part ends.
  server.answer = () => ['It is s', 'k-0123456789', 'abcdefghij', ', as', ' ever. And sk-', 'as']
  const done = brain.next('chat.done')
  await send('Which key?')
  await done
  // Compared as a whole, because where the shown pieces are cut depends on how much was held back.
  expect(pieces.join('')).toBe('It is [REDACTED], as ever. And sk-as')
  expect(await history()).toMatchObject([{}, { content: pieces.join('') }])
})

test('what others record about a reply while it is written stays, and its run names the file of the Bot\'s memory', async () => {
  const held = heldReply()
  const begun = brain.next('chat.delta')
  const { userMessageId, assistantMessageId, runId } = await send('Draw a tide')
  await begun
  const store = openStore(bot.dataDir, (text) => text)
  // Written through another connection while the reply is still open. The run's end must add its
  // stop reason to this usage and not replace it with what it knew at its start.
  store.messages.record(assistantMessageId, { imageCount: 1 })
  const { sessionFile } = store.runs.get(runId) ?? {}
  store.close()
  const done = brain.next('chat.done')
  held.resolve()
  const usage = { chatReplyTo: userMessageId, imageCount: 1, stopReason: 'stop' }
  expect((await done).usage).toMatchObject(usage)
  expect((await history())[1]?.usage).toMatchObject(usage)
  // Without a stored name the path would be the data directory itself, and reading that fails the
  // test.
  expect(await readFile(join(bot.dataDir, sessionFile ?? ''), 'utf8')).toContain('Draw a tide')
})

test('what was stored outlives the process, and the Bot still knows it', async () => {
  const done = brain.next('chat.done')
  await send('Remember the tide')
  await done
  const before = await history()
  await brain.stop()
  brain = await startTestBrain(bot.dataDir)
  expect(await history()).toEqual(before)
  const again = brain.next('chat.done')
  await send('What was it?')
  await again
  expect(texts(server.requests.at(-1)!)).toContain('Remember the tide')
})

test('a Bot whose memory can\'t be written answers all the same, from the stored messages', async () => {
  // The link leads nowhere, so nothing can be written below it.
  await symlink('/nowhere/at/all', join(bot.dataDir, 'vesk'))
  // The second round is the one that counts: the first message can't have come from a session
  // file, so it must have been read from the store.
  for (const text of ['Remember the tide', 'What was it?']) {
    const done = brain.next('chat.done')
    await send(text)
    expect(await done).toMatchObject({ stopReason: 'stop' })
  }
  expect(texts(server.requests.at(-1)!)).toContain('Remember the tide')
  expect(brain.log).toContainEqual(expect.objectContaining({ event: 'session_write_failed', code: expect.any(String) }))
})

test('a reply that can\'t be stored goes on, its end is told as a failure, and the next message works', async () => {
  const held = heldReply()
  const begun = brain.next('chat.delta')
  await send('one')
  await begun
  const store = openStore(bot.dataDir, (text) => text)
  // A trigger belongs to the database, so it also fails the updates of the brain's own connection.
  // Despite its text this is a constraint error and not SQLite's error for a full disk, so the end
  // is told as failed instead of waiting for room.
  store.database.execute("CREATE TRIGGER full BEFORE UPDATE ON messages BEGIN SELECT RAISE(ABORT, 'disk full'); END")
  // The reply is still held here, which shows that a failed save in between is logged but doesn't
  // end the run.
  await vi.waitFor(() => expect(brain.log).toContainEqual(expect.objectContaining({ event: 'reply_save_failed' })), 10_000)
  const failed = brain.next('chat.error')
  held.resolve()
  expect(await failed).toMatchObject({ code: 'internal' })
  // Must go before the next message, whose reply needs the same updates.
  store.database.execute('DROP TRIGGER full')
  store.close()
  const done = brain.next('chat.done')
  await send('two')
  expect(await done).toMatchObject({ stopReason: 'stop' })
})

test('a reply that ends on a full disk is stored as soon as there is room', async () => {
  // Has the shape of an error of `node:sqlite`, with SQLite's own code for a full database, which
  // tells it from other failures to store.
  const full = Object.assign(new Error('database or disk is full'), { code: 'ERR_SQLITE_ERROR', errcode: 13 })
  // Spied on the prototype, as the brain's own repo is out of reach. Only the first call throws;
  // the second goes to the real method.
  const finish = vi.spyOn(RunsRepo.prototype, 'finish').mockImplementationOnce(() => { throw full })
  try {
    const done = brain.next('chat.done')
    await send('Hello')
    expect(await done).toMatchObject({ stopReason: 'stop' })
    expect(await history()).toMatchObject([{}, { status: 'done', content: 'You said: Hello' }])
    // The try that failed, then the one that stored the reply and the run's end together.
    expect(finish).toHaveBeenCalledTimes(2)
    expect(brain.log).toEqual([expect.objectContaining({ event: 'run_waits_for_disk' })])
  } finally {
    // The prototype is shared with the tests that follow, so it is put back even when an
    // expectation fails.
    finish.mockRestore()
  }
})

test('a reply that a stop cuts off keeps its text and is shown as interrupted', async () => {
  heldReply()
  const begun = brain.next('chat.delta')
  const { runId } = await send('Hello')
  await begun
  expect(await history()).toMatchObject([{}, { status: 'streaming', content: 'Well, ' }])
  await brain.stop()
  brain = await startTestBrain(bot.dataDir)
  // 'interrupted' tells a stop of the brain from one by the person, which gives 'aborted'. The
  // text that had been written by then is kept.
  expect(await history()).toMatchObject([{}, { runId, status: 'aborted', content: 'Well, ', usage: { stopReason: 'interrupted' } }])

  server.answer = () => ['Sure']
  const done = brain.next('chat.done')
  await send('Go on')
  await done
  // The half reply goes to the model as it stands, so the Bot knows how far it had come.
  expect(texts(server.requests.at(-1)!).slice(-3)).toEqual(['Hello', 'Well, ', 'Go on'])
})

test('a stop does not wait for a key ring that keeps silent', async () => {
  const waiting = Promise.withResolvers<void>()
  const ready = vi.spyOn(Network.prototype, 'ready').mockImplementation(() => {
    // Marks that the run has reached the wait. An abort before that would only show that a run can
    // be stopped early.
    waiting.resolve()
    // Never settles, so only the stop itself can bring the run to its end.
    return new Promise(() => {})
  })
  try {
    const { runId } = await send('Hello')
    await waiting.promise
    const done = brain.next('chat.done')
    await brain.client.call('chat.abort', { runId })
    expect(await done).toMatchObject({ runId, stopReason: 'aborted' })
  } finally {
    ready.mockRestore()
  }
})

test('a tool that a crash cut off may have done its work: its outcome is unknown, and nothing starts again', async () => {
  // The brain is stopped so that the rows below can be laid down as a crash would leave them: a
  // started run, a reply still streaming, and a tool call in the journal without an outcome.
  await brain.stop()
  const store = openStore(bot.dataDir, (text) => text)
  const topic = { botId, conversationId: store.topics.currentDm(botId).id }
  const { id: runId } = createRun(store, topic)
  store.runs.start(runId)
  const { id: messageId } = store.messages.create({ ...topic, role: 'assistant', content: 'Sending', status: 'streaming', runId })
  store.runs.reply(runId, messageId)
  const call = { toolCallId: 'call', tool: 'send_mail' }
  store.toolCalls.create({ ...call, messageId, summary: '' })
  const digest = '0'.repeat(64)
  const execution = { ...call, botId, runId, rootRunId: runId, attemptId: runId, effectClass: 'external', argsDigest: digest, ordinal: 1 } as const
  const { id } = store.toolJournal.create({ ...execution, idempotencyKey: digest })

  brain = await startTestBrain(bot.dataDir)
  expect(await history()).toMatchObject([{ content: 'Sending', status: 'aborted', usage: { stopReason: 'interrupted' }, tools: [{ status: 'aborted' }] }])
  // Neither done nor failed: an external effect may have happened before the crash, and the
  // journal can't tell.
  expect(store.toolJournal.get(id)?.state).toBe('unknown')
  expect(store.audit.list()).toMatchObject([{ kind: 'tool.journal.unknown', detail: { reasonCode: 'journal_recovered', entryCount: 1 } }])
  expect(store.runEvents.publicPage(runId, 0).events.at(-1)?.kind).toBe('run.sealed')
  store.close()
  // Recovery only closes what was open. Asking the model again could send the mail twice.
  expect(server.requests).toEqual([])
})

test('messages of one topic wait for each other, those of another do not; either can be stopped', async () => {
  const held = heldReply()
  const begun = brain.next('chat.delta')
  const first = await send('one')
  await begun
  const second = await send('two')
  const elsewhere = await send('three', { newTopic: true })
  await brain.next('chat.delta', ({ runId }) => runId === elsewhere.runId)
  // The first and the third message. The second shares its topic with the first, which is still
  // held, so it hasn't reached the model.
  expect(server.requests).toHaveLength(2)

  const stopped = brain.next('chat.done', ({ runId }) => runId === second.runId)
  // This run is still queued, so `stop` ends it at once, though the first one goes on holding the
  // topic.
  await brain.client.call('chat.abort', { runId: second.runId })
  expect(await stopped).toMatchObject({ stopReason: 'aborted' })
  const ended = brain.next('chat.done', ({ runId }) => runId === first.runId)
  await brain.client.call('chat.abort', { runId: first.runId })
  await ended
  const other = brain.next('chat.done', ({ runId }) => runId === elsewhere.runId)
  // Released only now, so both stops had to work while the replies hung. The run in the other
  // topic waits on this same promise.
  held.resolve()
  expect(await other).toMatchObject({ stopReason: 'stop' })
  // Still two: the end of the first run didn't start the second, which had been stopped in the
  // queue.
  expect(server.requests).toHaveLength(2)
  expect(await brain.client.call('chat.history', { botId, topicId: first.conversationId })).toMatchObject([
    { content: 'one' }, { status: 'aborted', content: 'Well, ' }, { content: 'two' }, { status: 'aborted', content: '' },
  ])
})

test.each([
  ['', {}],
  [' with its files', { attachments: [{ kind: 'file', name: 'list.txt', mimeType: 'text/plain', data: 'YQ==' }] }],
])('a message that is sent again%s is not answered again', async (_, files) => {
  const message = { clientMessageId: crypto.randomUUID(), ...files }
  const done = brain.next('chat.done')
  // Sent at the same moment, so the second may arrive before the first is stored; both must still
  // get the same answer. The third, below, comes after the run's end.
  const [sent, meanwhile] = await Promise.all([send('Once', message), send('Once', message)])
  await done
  expect(meanwhile).toEqual(sent)
  expect(await send('Once', message)).toMatchObject(sent)
  expect(server.requests).toHaveLength(1)
})

test('a provider\'s refusal ends the run with its reason, and the model counts as failing until its key changes', async () => {
  // An object in place of a list of pieces makes the server refuse the request with this status.
  server.answer = () => ({ status: 401, message: 'No' })
  const failed = brain.next('chat.error')
  await send('Hello')
  expect(await failed).toMatchObject({ code: 'auth_failed' })
  expect(await history()).toMatchObject([{}, { status: 'error', errorCode: 'auth_failed', usage: { providerFailure: { status: 401, detail: 'No' } } }])
  const { defaultModel } = await brain.client.call('settings.get')
  if (!defaultModel) throw new Error('No model')
  const health = () => brain.client.call('models.health', { models: [{ provider: defaultModel.provider, id: defaultModel.id }] })
  expect(await health()).toEqual(['auth_failed'])
  // A new key makes the earlier refusal meaningless, so the model's failure is forgotten without
  // another request.
  await brain.client.call('providers.setApiKey', { providerId: 'openai', apiKey: 'sk-0123456789abcdef' })
  expect(await health()).toEqual([null])
})

test('without a usable model nothing is stored', async () => {
  const { id } = await brain.client.call('bots.create', { description: 'Writes poems', model: { provider: 'anthropic', id: 'claude' } })
  await expect(brain.client.call('chat.send', { botId: id, text: 'Hello' })).rejects.toMatchObject({ message: 'no_model' })
  // The choice of model is checked before anything is written, so not even the person's own
  // message is left behind.
  expect(await brain.client.call('chat.history', { botId: id })).toEqual([])
})

test('the model reads an attached text, and refuses pictures that it cannot see', async () => {
  const data = Buffer.from('Buy milk').toString('base64')
  const done = brain.next('chat.done')
  const { attachments } = await send('What is in it?', { attachments: [{ kind: 'file', name: 'list.txt', mimeType: 'text/plain', data }] })
  await done
  expect(JSON.stringify(server.requests[0]?.messages)).toContain('Buy milk')
  expect(await history()).toMatchObject([{ attachments }, {}])
  const picture = { kind: 'image', name: 'a.png', mimeType: 'image/png', data }
  // Refused by the call itself, so no run begins. The bytes are those of the text above: it is the
  // declared kind that counts.
  await expect(send('And this?', { attachments: [picture] })).rejects.toMatchObject({ message: 'image_unsupported' })
})

test('what the person adds to a run is read at its end, answered below, and given back when nobody read it', async () => {
  const held = heldReply()
  const begun = brain.next('chat.delta')
  const { runId, conversationId: topicId = '' } = await send('one')
  await begun
  const append = (text: string) => {
    const requestId = crypto.randomUUID()
    return brain.client.call('chat.append', { botId, topicId, runId, requestId, text, mode: 'followUp' })
  }
  const addition = await append('two')
  expect(addition).toMatchObject({ content: 'two', usage: { chatAddition: { state: 'queued' } } })
  // The id of the request is also that of the message, so using it again with another mode is a
  // conflict and not a repeat.
  await expect(brain.client.call('chat.append', { botId, topicId, runId, requestId: addition.id, text: 'two', mode: 'steer' })).rejects.toThrow('append_duplicate')
  const done = brain.next('chat.done')
  held.resolve()
  await done
  // One run writes both replies. When it takes 'two' as input, it ends the first part and opens a
  // reply below the addition; the promise is already resolved by then, so 'Well, two' comes
  // without a wait.
  expect(await history()).toMatchObject([
    { content: 'one' },
    { content: 'Well, one', status: 'done' },
    { id: addition.id, usage: { chatAddition: { state: 'processed' } } },
    { content: 'Well, two', status: 'done', usage: { chatReplyTo: addition.id } },
  ])
  await expect(append('three')).rejects.toThrow('append_unavailable')

  // Needs a promise of its own, since the one from above is resolved and would let this reply end
  // before the abort.
  heldReply()
  const again = brain.next('chat.delta')
  const later = await send('four')
  await again
  const ids = { botId, topicId, requestId: crypto.randomUUID() }
  await brain.client.call('chat.append', { ...ids, runId: later.runId, text: 'five', mode: 'steer' })
  const ended = brain.next('chat.done')
  await brain.client.call('chat.abort', { runId: later.runId })
  await ended
  // The run was aborted while its reply hung, so it never took the addition. An end other than
  // 'done' marks what is left as 'unsent', for the person to have back.
  expect(await brain.client.call('chat.appendStatus', ids)).toMatchObject({ state: 'accepted', message: { usage: { chatAddition: { state: 'unsent' } } } })
  expect(await brain.client.call('chat.appendStatus', { ...ids, requestId: crypto.randomUUID() })).toEqual({ state: 'absent', message: null })
})
