/*
 * Tests how `inTurns` merges pieces that come faster than the event loop turns: one stream never
 * pauses, the other stops midway and later throws.
 */
import { expect, test } from 'vitest'

import { inTurns } from './inTurns.ts'
import type { ModelPiece } from './stream.ts'

test('an endless flood of tiny pieces lets timers fire, and arrives in few pieces while it goes on', async () => {
  let hasFired = false
  let written = 0
  setTimeout(() => {
    hasFired = true
  }, 20)
  let [pieces, length] = [0, 0]
  async function* flood(): AsyncGenerator<ModelPiece, void, undefined> {
    // Nothing here waits, so the timer fires only if `inTurns` lets the event loop go on. The
    // flood ends once that has happened and 10,000 characters have been read.
    for (; !hasFired || length < 10_000; written++) yield { type: 'text', text: 'x' }
  }
  for await (const piece of inTurns(flood())) {
    pieces++
    length += 'text' in piece ? piece.text.length : 0
  }
  expect(length).toBe(written)
  expect(pieces).toBeLessThan(written / 10)
})

test('nothing is held back while a server is silent, nor when it fails', async () => {
  let seen = ''
  const silence = Promise.withResolvers<void>()
  async function* burst(): AsyncGenerator<ModelPiece, void, undefined> {
    for (let count = 0; count < 100; count++) yield { type: count < 60 ? 'thinking' : 'text', text: 'x' }
    await silence.promise
    for (let count = 0; count < 100; count++) yield { type: 'text', text: 'y' }
    throw new Error('Gone')
  }
  const read = async (): Promise<void> => {
    for await (const piece of inTurns(burst())) {
      if ('text' in piece) seen += piece.text
      // The reader alone ends the silence. Were one of the first 100 characters held back, both
      // sides would wait forever.
      if (seen.length === 100) silence.resolve()
    }
  }
  await expect(read()).rejects.toThrow('Gone')
  expect(seen).toBe('x'.repeat(100) + 'y'.repeat(100))
})
