/*
 * Serves a short history from one end of a connected pair of peers and checks the summary that
 * readSummaries builds for a group at the other end. The rows differ in their last message:
 * finished, still empty, or failed without an error code.
 */
import { expect, test } from 'vitest'

import type { Message } from '#contract/chat/message.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { readSummaries } from './summaries.ts'

const id = crypto.randomUUID()
const time = '2026-03-04T08:15:00.000Z'
const message = (content: string, status: Message['status']): Message => ({
  id, conversationId: id, role: 'assistant', content, status, runId: null, errorCode: null, usage: null, createdAt: time, updatedAt: time,
})

test.each([
  ['its newest message', message('Good morning', 'done'), { preview: 'Good morning' }],
  ['what is answered, while the reply is still empty', message('', 'streaming'), { preview: 'Hello' }],
  ['why there was no reply', message('', 'error'), { preview: '', failed: 'internal' }],
])('a list tells of a conversation: %s', async (_, newest, expected) => {
  const [page, brain] = connectedPeers(Methods, Events)
  // The reader asks for two messages, so slice(-2) drops "Earlier" and leaves "Hello" with the
  // newest; that is how an empty streaming reply falls back to "Hello".
  brain.handle('chat.history', ({ limit = 0 }) => [message('Earlier', 'done'), message('Hello', 'done'), newest].slice(-limit))
  expect(await readSummaries(page, [`group:${id}`])).toEqual(new Map([[`group:${id}`, { updatedAt: time, ...expected }]]))
})
