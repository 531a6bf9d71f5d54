/*
 * Runs chat sessions against a brain whose handlers each test sets, and checks what the snapshot
 * shows while messages, pieces and history readings overlap. `open` stores some messages, starts
 * the session and waits for its first reading; `say` and `finish` then send events for reply `b`.
 * Many assertions follow an event directly, before the next frame or the refresh that the end of a
 * reply sets off, so their order matters.
 */
import { expect, test, vi } from 'vitest'

import type { Message } from '#contract/chat/message.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { connectedPeers } from '../../common/testPeers.ts'
import { chatController, type ChatController } from './controllers.ts'
import { appendReplyDelta } from './history.ts'

const botId = crypto.randomUUID()
const topicId = crypto.randomUUID()
const runId = crypto.randomUUID()
const [a, b] = [crypto.randomUUID(), crypto.randomUUID()]
const time = '2026-03-05T09:00:00.000Z'
const message = (id: string, role: 'user' | 'assistant', content: string, status: Message['status'] = 'done'): Message =>
  ({ id, conversationId: topicId, role, content, status, errorCode: null, runId, usage: null, createdAt: time, updatedAt: time })

const outgoing = (text: string, id: string = crypto.randomUUID()) => ({ id, text, files: [], stored: [] })

/** A brain with these messages, and the conversation as the page has read it. */
async function open(...stored: readonly Message[]) {
  const [page, brain] = connectedPeers(Methods, Events)
  // The handler looks into this object at each call, so a test changes what the next reading finds
  // by replacing `messages`.
  const history = { messages: stored }
  brain.handle('chat.history', () => [...history.messages])
  brain.handle('topics.list', () => [])
  brain.handle('topics.metadata', () => null)
  // The target names no topic: the session learns `topicId` from the newest stored message, and
  // has none when nothing is stored.
  const chat = chatController(page, { botId })
  await chat.start()
  const route = { botId, conversationId: topicId, runId, messageId: b }
  return {
    page, brain, chat, history,
    say: (text: string) => brain.emit('chat.delta', { ...route, text }),
    finish: () => brain.emit('chat.done', { ...route, stopReason: 'stop' }),
  }
}

const texts = (chat: ChatController): string[] => chat.getSnapshot().messages.map(({ content }) => content)

test('pieces are shown once a frame, and only their message changes', async () => {
  const { chat, say } = await open(message(a, 'user', 'Hello'), message(b, 'assistant', 'Good ', 'streaming'))
  const before = chat.getSnapshot()
  let changes = 0
  chat.subscribe(() => void (changes += 1))
  for (const piece of ['mor', 'ning', '.']) say(piece)
  // The pieces wait for the animation frame, joined into one because they belong to one message,
  // so a single patch turns 'Good ' into 'Good morning.'.
  expect(changes).toBe(0)
  await expect.poll(() => texts(chat)).toEqual(['Hello', 'Good morning.'])
  expect(changes).toBe(1)
  expect(chat.getSnapshot().messages[0]).toBe(before.messages[0])
  expect(chat.getSnapshot().runId).toBe(runId)
})

test('the end of a reply shows what was still to come', async () => {
  const { chat, say, finish } = await open(message(b, 'assistant', '', 'streaming'))
  say('All of it')
  // No frame has passed yet. The end has to flush the waiting pieces before it changes the status,
  // because pieces for a message that is no longer streaming are dropped.
  finish()
  expect(chat.getSnapshot().messages).toMatchObject([{ content: 'All of it', status: 'done' }])
})

test('a history that was read anew neither loses nor repeats a message on its way, and leaves the others as they were', async () => {
  const { brain, chat, history, say, finish } = await open(message(a, 'user', 'Hello'), message(b, 'assistant', 'One ', 'streaming'))
  const [hello] = chat.getSnapshot().messages
  const refused = Promise.withResolvers<never>()
  brain.handle('chat.send', () => refused.promise)
  const mine = outgoing('Wait')
  // With 'queue' the message goes out by `chat.send` even though a reply is streaming, and it
  // stays on its way until `refused` is settled.
  const sending = chat.send(mine, 'queue')
  say('two ')
  history.messages = [message(a, 'user', 'Hello'), message(b, 'assistant', 'One two ', 'streaming')]
  // The reading first flushes 'two ', then merges the page. 'Wait' is not in that page, so it is
  // taken out of the shown messages and appended again after the merged ones, which keeps it last
  // and single.
  await chat.reload()
  say('three')
  finish()
  expect(texts(chat)).toEqual(['Hello', 'One two three', 'Wait'])
  expect(chat.getSnapshot().messages[0]).toBe(hello)

  history.messages = [...history.messages, message(mine.id, 'user', 'Wait')]
  // Now the page holds 'Wait' under the same id, so the copy on its way is not appended. The reply
  // has ended here, so the page's text no longer has to be a continuation of the record, and the
  // record's 'One two ' replaces 'One two three'.
  await chat.reload()
  expect(texts(chat)).toEqual(['Hello', 'One two ', 'Wait'])
  refused.reject(new Error('disk'))
  expect(await sending).toBe(false)
  expect(chat.getSnapshot().requestError?.messageId).toBe(mine.id)
})

test('a message to a Bot at work is added to its run, or sent by itself when that takes no more', async () => {
  const { brain, chat } = await open(message(a, 'user', 'Hello'), message(b, 'assistant', 'One', 'streaming'))
  const added = vi.fn()
  const sent = vi.fn()
  brain.handle('chat.append', ({ requestId, mode, text }) => {
    added(text)
    // This code makes `addToRun` give nothing instead of throwing, and the session then sends the
    // same message by itself. That is why 'Late' appears in both lists below but once on the
    // screen.
    if (text === 'Late') throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
    return { ...message(requestId, 'user', text), usage: { chatAddition: { requestId, mode, state: 'received' } } }
  })
  brain.handle('chat.send', ({ text, clientMessageId = a }) => {
    sent(text)
    return { userMessageId: clientMessageId, assistantMessageId: b, runId }
  })
  expect(await chat.send(outgoing('In time'))).toBe(true)
  expect(await chat.send(outgoing('Late'))).toBe(true)
  expect(await chat.send(outgoing('After it'), 'queue')).toBe(true)
  expect([added.mock.calls.flat(), sent.mock.calls.flat()]).toEqual([['In time', 'Late'], ['Late', 'After it']])
  expect(texts(chat)).toEqual(['Hello', 'One', 'In time', 'Late', 'After it'])
})

test('what goes on in another topic stays out of the one that is beginning', async () => {
  const { page, brain, message: other } = { ...(await open()), message: message(b, 'assistant', 'Elsewhere', 'streaming') }
  const answer = Promise.withResolvers<void>()
  const conversationId = crypto.randomUUID()
  brain.handle('chat.send', async ({ clientMessageId = a }) => {
    await answer.promise
    return { userMessageId: clientMessageId, assistantMessageId: crypto.randomUUID(), runId: crypto.randomUUID(), conversationId }
  })
  brain.handle('chat.history', () => [other])
  const chat = chatController(page, { botId, draftId: crypto.randomUUID() })
  await chat.start()
  const sending = chat.send(outgoing('Hello'))
  const route = { botId, conversationId: topicId, runId, messageId: b }
  // While the draft has no topic but a message on its way, it cannot tell whose news this is and
  // lets it in. The answer then names the topic, and messages that carry another topic's id are
  // removed; 'Hello' stays because it was shown with an empty one.
  brain.emit('chat.message', { ...route, message: other })
  brain.emit('chat.done', { ...route, stopReason: 'stop' })
  answer.resolve()
  expect(await sending).toBe(true)
  expect(chat.getSnapshot()).toMatchObject({ conversationId, messages: [{ content: 'Hello' }] })
})

test('a text that is too long is given back with the reason, and a shorter one can follow', async () => {
  const { brain, chat } = await open()
  brain.handle('chat.send', ({ clientMessageId = a }) => ({ userMessageId: clientMessageId, assistantMessageId: b, runId }))
  // The length is checked before the message is shown or sent, so nothing has to be taken back.
  // The same id can be used again, and the next attempt clears the error.
  expect(await chat.send(outgoing('x'.repeat(100_001), a))).toBe(false)
  expect(chat.getSnapshot()).toMatchObject({ messages: [], requestError: { messageId: a, code: 'message_too_long' } })
  expect(await chat.send(outgoing('x'.repeat(100_000), a))).toBe(true)
  expect(chat.getSnapshot().requestError).toBeUndefined()
})

test('a conversation that nobody looks at goes on until its reply has ended', async () => {
  const { page, chat, say, finish } = await open(message(b, 'assistant', 'One ', 'streaming'))
  // Following and leaving at once triggers the check for eviction, which runs in a microtask; the
  // streaming reply makes it keep the session.
  chat.subscribe(() => {})()
  await Promise.resolve()
  expect(chatController(page, { botId })).toBe(chat)
  say('two')
  // With no followers, the end of the reply asks for that check again. Nothing is streaming or
  // pending now, so the session disposes itself, and the controller asked for next is a new one,
  // while the old snapshot stays readable.
  finish()
  await Promise.resolve()
  expect(chatController(page, { botId })).not.toBe(chat)
  expect(texts(chat)).toEqual(['One two'])
})

test('what a reply said before its answer is told apart from it', () => {
  // 'Let me look.' has 12 characters, so the new part begins at index 12 of the joined text.
  const spoken = appendReplyDelta(message(b, 'assistant', 'Let me look.', 'streaming'), { text: 'It is there.', newReply: true })
  expect(spoken).toMatchObject({ content: 'Let me look.It is there.', usage: { progressTextStart: 12 } })
})
