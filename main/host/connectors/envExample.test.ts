/*
 * Checks that envExampleFilter lets only setting names through, whatever the chunks.
 */
import { expect, test } from 'vitest'

import { envExampleFilter } from './envExample.ts'

test.each([
  ['A=secret\nB = 2\n', 'A=\nB=\n'],
  ['# ask Ann for hunter2\n# export TOKEN=abc\n', '# TOKEN=\n'],
  ['KEY="-----BEGIN KEY-----\nMIIEvQ\nq83v==\n-----END KEY-----"\nC=', 'KEY=\nC=\n'],
  ['pässword=1\nnot a name=2\n', ''],
])('of the settings %j only names stay, however they come', (text, names) => {
  // Chunks of one byte split even the ä and a quoted value, so the filter must keep its state
  // between calls; 1000 gives the whole text at once.
  for (const size of [1, 1000]) {
    const filter = envExampleFilter()
    const bytes = Buffer.from(text)
    const chunks = Array.from({ length: Math.ceil(bytes.length / size) }, (_, index) => filter(bytes.subarray(index * size, (index + 1) * size)))
    expect(Buffer.concat(chunks).toString()).toBe(names)
  }
})
