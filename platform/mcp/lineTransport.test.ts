/*
 * Checks the limit on unread output by sending to a server that takes no message until it is
 * closed.
 */
import { expect, test } from 'vitest'

import { LineTransport } from './lineTransport.ts'

test('a server that asks without end and reads no answer is cut off', async () => {
  const ended = Promise.withResolvers<void>()
  let written = 0
  const transport = new LineTransport({
    write: (text) => {
      written += text.length
      return ended.promise
    },
    close: async () => ended.resolve(),
  })
  const answer = { jsonrpc: '2.0' as const, id: 1, result: { text: 'a'.repeat(1024 * 1024) } }
  // Each message is a little over 1 MiB, so eight exceed the 8 MiB limit and the ninth closes the
  // transport.
  const sent = await Promise.allSettled(Array.from({ length: 100 }, () => transport.send(answer)))
  expect(sent.at(-1)).toMatchObject({ status: 'rejected' })
  expect(written).toBeLessThan(12 * 1024 * 1024)
})
