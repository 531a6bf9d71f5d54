/*
 * Checks the size limits on responses and the telling apart of the two transports, on bodies made
 * in memory. Two tables feed bytes straight to the stream inspectors; the other tests go through
 * `boundedMcpResponse`, which picks its way by content type.
 */
import { expect, test } from 'vitest'

import { boundedMcpResponse } from './boundedResponse.ts'
import { legacyEndpointProbe, sseFrameLimit } from './eventStream.ts'

const bytes = (text: string) => new TextEncoder().encode(text)
const { signal } = new AbortController()

// Line ends count as well: `abcd` with two LFs has exactly 6 bytes, with two CRLFs it has 8. An
// empty line starts the count anew.
test.each([
  ['a\n\nb\n\n', true], ['abcd\n\n', true], ['abcde\n\n', false], ['abcd\r\n\r\n', false], ['ab\r\n\r\nab\r\n\r\n', true], ['ab\r\rab\r\r', true], ['a\nb\nc\n', true], ['a\nb\nc\n\n', false],
])('one event of a stream has at most 6 bytes, however many there are: %j', (text, fits) => {
  // Byte by byte and in one piece, so that a CRLF split between two chunks is covered too.
  for (const size of [1, text.length]) {
    const inspect = sseFrameLimit(6)
    const read = () => {
      for (let at = 0; at < text.length; at += size) inspect(bytes(text.slice(at, at + size)))
    }
    if (fits) expect(read).not.toThrow()
    else expect(read).toThrow('MCP SSE event exceeds size limit')
  }
})

// An event without data is forgotten together with its name, which makes the third case modern.
// The last is an unfinished line of 65,537 bytes, one more than the probe inspects.
test.each([
  ['event: endpoint\ndata: /m\n\n', 'legacy'], [':hi\r\n\r\nevent:endpoint\r\nid: 1\r\ndata\r\n\r\n', 'legacy'], ['event: endpoint\n\ndata: a\n\n', 'modern'],
  ['data: a\n\n', 'modern'], ['event: endpoint\ndata: a\n', undefined], [`:${'x'.repeat(65_536)}`, 'modern'],
])('the first event tells which transport a server speaks: %j', (text, verdict) => {
  expect(legacyEndpointProbe()(bytes(text))).toBe(verdict)
})

test('a body is read as far as it may go, whatever it says of its length', async () => {
  const answer = (body: string, headers = {}) => boundedMcpResponse(new Response(body, { headers }), signal, 4)
  // A length that isn't a number is ignored and the bytes are counted; a declared 5 fails although
  // the body has one byte.
  expect(await (await answer('abcd', { 'content-length': 'many' })).text()).toBe('abcd')
  await expect(answer('abcde')).rejects.toThrow('MCP response exceeds size limit')
  await expect(answer('a', { 'content-length': '5' })).rejects.toThrow('MCP response exceeds size limit')
})

test('what was read to tell the transports apart is handed on, and an abort ends the stream', async () => {
  const stop = new AbortController()
  let isCancelled = false
  // The stream stays open after its one chunk, so the second read waits until the abort ends it.
  const body = new ReadableStream({
    start: (controller) => controller.enqueue(bytes('data: a\n\n')),
    cancel: () => void (isCancelled = true),
  })
  // Passing a callback is what turns the probe on; it takes the first chunk from the body before
  // the caller reads.
  const answer = await boundedMcpResponse(new Response(body, { headers: { 'content-type': 'text/event-stream; charset=utf-8' } }), stop.signal, 100, () => {})
  const reader = answer.body!.getReader()
  expect(new TextDecoder().decode((await reader.read()).value)).toBe('data: a\n\n')
  stop.abort(new Error('enough'))
  await expect(reader.read()).rejects.toThrow('enough')
  expect(isCancelled).toBe(true)
})
