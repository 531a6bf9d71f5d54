/*
 * Tests how `Conversation` gathers the pieces of a reply, merges a fresh history with messages
 * still being sent, and notifies its listeners, and how `asShown` splits a stored reply.
 */
import { expect, test } from 'vitest'

import { asShown, Conversation, type ShownMessage } from './conversation.ts'

const message = (id: string, role: 'user' | 'assistant', content: string, status: ShownMessage['status'] = 'done') =>
  ({ id, role, content, status, errorCode: null, runId: 'run', createdAt: '2026-03-05T09:00:00.000Z' }) as const

const texts = (conversation: Conversation): (string | undefined)[] | undefined =>
  conversation.read().messages?.map(({ content }) => content)

test('pieces are shown once a frame, and only their message changes', async () => {
  const conversation = new Conversation()
  conversation.load([message('a', 'user', 'Hello'), message('b', 'assistant', 'Good ', 'streaming')])
  const before = conversation.read()
  let changes = 0
  conversation.subscribe(() => void (changes += 1))
  for (const piece of ['mor', 'ning', '.']) conversation.append('b', piece)
  // Nothing was awaited since the pieces came, so the requested frame cannot have run yet.
  expect(changes).toBe(0)
  await expect.poll(() => texts(conversation)).toEqual(['Hello', 'Good morning.'])
  expect(changes).toBe(1)
  // `toBe` compares identity: the message that did not grow must stay the same object.
  expect(conversation.read().messages?.[0]).toBe(before.messages?.[0])
  expect(conversation.read().runId).toBe('run')
})

test('the end of a reply shows what was still to come', () => {
  const conversation = new Conversation()
  conversation.load([message('b', 'assistant', '', 'streaming')])
  conversation.append('b', 'All of it')
  // `end` flushes the gathered pieces itself, so the text is there without waiting for a frame.
  conversation.end('b', { status: 'done', errorCode: null })
  expect(conversation.read().messages).toMatchObject([{ content: 'All of it', status: 'done' }])
})

test('a history that was read anew neither loses nor repeats a message on its way', () => {
  const conversation = new Conversation()
  conversation.load([message('b', 'assistant', 'One ', 'streaming')])
  conversation.append('b', 'two ')
  conversation.send('mine', 'Wait')
  // The stored text already holds 'two ', so `load` must drop that gathered piece; kept, it would
  // give 'One two two three'. 'Wait' is not stored yet and has to survive.
  conversation.load([message('b', 'assistant', 'One two ', 'streaming')])
  conversation.append('b', 'three')
  conversation.end('b', { status: 'done', errorCode: null })
  expect(texts(conversation)).toEqual(['One two three', 'Wait'])

  // Now 'mine' is stored too, so it must not be added a second time.
  conversation.load([message('b', 'assistant', 'One two three'), message('mine', 'user', 'Wait')])
  expect(texts(conversation)).toEqual(['One two three', 'Wait'])
  conversation.notSent('mine')
  expect(texts(conversation)).toEqual(['One two three'])
})

test('what a reply said before its answer stands apart, as it did while it was written', () => {
  // 'Let me look.' is 12 characters long, so the answer starts at index 12.
  const stored = { ...message('b', 'assistant', 'Let me look.It is there.'), conversationId: 'topic', updatedAt: '', usage: { progressTextStart: 12 } }
  expect(asShown(stored).content).toBe('Let me look.\n\nIt is there.')
  expect(asShown({ ...stored, usage: null })).toEqual({ ...stored, usage: null })
})
