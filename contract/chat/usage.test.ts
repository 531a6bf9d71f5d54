/*
 * Checks the readers that pull single facts out of a message's loosely typed usage. Each case
 * spreads its changes over one finished, empty assistant reply, so a malformed or missing fact has
 * to fall back to undefined or 0 instead of throwing.
 */
import { expect, it } from 'vitest'

import type { Message } from './message.ts'
import { attachmentContinuationOf, messageFailureCode, replyProgressStart } from './usage.ts'

const id = '1f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f90'
const first = '2f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f90'
const reply = { id, role: 'assistant', status: 'done', content: '', runId: id, errorCode: null, usage: null } as const

// Only the first row meets every condition; each later one breaks a single condition, such as a
// message that names itself or content of one space.
it.each<[Partial<Message>, string | undefined]>([
  [{ usage: { attachmentContinuationOf: first } }, first],
  [{ usage: { attachmentContinuationOf: id } }, undefined],
  [{ usage: { attachmentContinuationOf: 'first' } }, undefined],
  [{ usage: { attachmentContinuationOf: first }, content: ' ' }, undefined],
  [{ usage: { attachmentContinuationOf: first }, status: 'streaming' }, undefined],
  [{ usage: { attachmentContinuationOf: first }, runId: null }, undefined],
  [{ usage: [first] }, undefined],
])('a message with %j continues %s', (facts, expected) => {
  expect(attachmentContinuationOf({ ...reply, ...facts })).toBe(expected)
})

// The text has 11 characters, so 10 is the last valid mark and 11 already falls back to 0.
it.each([[10, 10], [0, 0], [11, 0], [2.5, 0], ['10', 0]])('a progress mark of %j starts the answer at %i', (mark, start) => {
  const message = { ...reply, content: 'hello world', usage: { progressTextStart: mark } }
  expect(replyProgressStart(message, 'hello world')).toBe(start)
  // Even a valid mark gives 0 here, since it counts only for the exact stored content.
  expect(replyProgressStart(message, 'hello there')).toBe(0)
})

it.each<[Partial<Message>, string | undefined]>([
  [{ role: 'error' }, 'internal'],
  [{ status: 'error', errorCode: 'billing' }, 'billing'],
  [{ usage: { stopReason: 'length' } }, 'output_limit'],
  [{ usage: { stopReason: 'stop' } }, undefined],
  [{ status: 'aborted' }, undefined],
])('a message with %j shows the failure %s', (facts, code) => {
  expect(messageFailureCode({ ...reply, ...facts })).toBe(code)
})
