/*
 * Runs the framing over a real TCP connection on the loopback address. `far` is usually the framed
 * end while `near` writes raw bytes, so that a test decides how frames are cut, broken off or
 * malformed; the last test frames `near` to try the writing side.
 */
import { once } from 'node:events'
import { type Server, type Socket, connect, createServer } from 'node:net'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { BackgroundWire } from '#contract/wire/messages.ts'

import { type FramedSocketOptions, framedSocket } from './framedSocket.ts'

let listener: Server
let near: Socket
let far: Socket

beforeEach(async () => {
  listener = createServer().listen(0, '127.0.0.1')
  await once(listener, 'listening')
  const address = listener.address()
  if (!address || typeof address === 'string') throw new Error('No port')
  // Without `noDelay` the system could gather the single bytes written below into larger blocks.
  near = connect({ port: address.port, host: '127.0.0.1', noDelay: true })
  far = (await once(listener, 'connection'))[0] as Socket
})
afterEach(() => {
  near.destroy()
  far.destroy()
  listener.close()
})

/**
 * Builds a frame by hand, independent of the code under test: four bytes of length, big-endian,
 * then the JSON. The length counts bytes, not characters, which matters for '二' with its three.
 */
function frame(value: unknown): Buffer {
  const payload = Buffer.from(JSON.stringify(value))
  const header = Buffer.alloc(4)
  header.writeUInt32BE(payload.length)
  return Buffer.concat([header, payload])
}
const business = (message: unknown): BackgroundWire => ({ kind: 'business', message })

test('messages arrive whole and in order, however the bytes were cut', async () => {
  const received: BackgroundWire[] = []
  framedSocket(far, { receive: (message) => void received.push(message) })
  const sent = ['eins', '二', { three: [3] }].map(business)
  const bytes = Buffer.concat(sent.map(frame))
  // The first frame has 40 bytes (4 and 36), so 60 single bytes carry it whole and end 16 bytes
  // into the second payload. The rest then comes at once, with the third frame behind it.
  for (const byte of bytes.subarray(0, 60)) {
    near.write(Buffer.of(byte))
    await new Promise(setImmediate)
  }
  near.write(bytes.subarray(60))
  await vi.waitFor(() => expect(received).toEqual(sent))
})

test('a message that is being handled holds back the next, and its failure ends the connection', async () => {
  const received: BackgroundWire[] = []
  const handled = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  // `push` gives the new length, so the first message waits for `handled[0]` and the second for
  // `handled[1]`.
  framedSocket(far, { receive: (message) => handled[received.push(message) - 1]?.promise })
  // Written as one block, so the later frames may already be in memory while the first is handled;
  // pausing the socket alone would not hold them back.
  near.write(Buffer.concat([1, 2, 3].map(business).map(frame)))
  await vi.waitFor(() => expect(received).toHaveLength(1))
  await new Promise(setImmediate)
  expect(received).toHaveLength(1)
  handled[0]?.resolve()
  await vi.waitFor(() => expect(received).toHaveLength(2))
  handled[1]?.reject(new Error('failed'))
  // `near` has to read to see the end of the stream, and without that it would not close.
  await once(near.resume(), 'close')
  expect(received).toHaveLength(2)
})

// The first three are refused on their header, before any payload is stored. The last two arrive
// whole and fail when they are parsed.
test.each<[string, Buffer, Partial<FramedSocketOptions>]>([
  ['an empty frame', Buffer.alloc(4), {}],
  ['a frame over the limit', frame(business('x'.repeat(100))), { limit: 100 }],
  ['a frame without room', frame(business(1)), { reserve: () => undefined }],
  ['a text that is no message', frame([1]), {}],
  ['an unknown field', frame({ kind: 'ping', at: 1 }), {}],
])('%s ends the connection unheard', async (_, bytes, options) => {
  const receive = vi.fn()
  framedSocket(far, { receive, ...options })
  near.write(bytes)
  await once(near.resume(), 'close')
  expect(receive).not.toHaveBeenCalled()
})

test('what is reserved for a frame is released once, also when the frame never ends', async () => {
  const release = vi.fn()
  const receive = vi.fn()
  framedSocket(far, { receive, reserve: () => release })
  near.write(frame(business(1)))
  await vi.waitFor(() => expect(receive).toHaveBeenCalledOnce())
  expect(release).toHaveBeenCalledOnce()
  // Nine bytes are the header and five of the payload: enough to reserve, too few to finish.
  near.write(frame(business(2)).subarray(0, 9))
  // This listener was added after the socket's own, so the header has been handled when it runs.
  await new Promise((resolve) => far.once('data', resolve))
  near.destroy()
  await once(far, 'close')
  expect(release).toHaveBeenCalledTimes(2)
})

test('a writer gives up on a peer that does not read', async () => {
  const wire = framedSocket(near, { receive() {}, limit: 8_000_000 })
  far.pause()
  // Each takes 7,000,032 bytes as JSON. Under a limit of 8,000,000 a second one fits only when at
  // most 999,968 bytes are still queued, and a peer that doesn't read keeps more than that
  // waiting.
  const big = business('x'.repeat(7_000_000))
  wire.send(big)
  await expect(wire.sendAsync(big)).rejects.toThrow('background_backpressure')
  // `sendAsync` refuses and leaves the connection open, while `send` below ends it for the same
  // reason.
  expect(near.destroyed).toBe(false)
  expect(() => wire.send(big)).toThrow('background_backpressure')
  expect(near.destroyed).toBe(true)
  expect(() => wire.send(business(1))).toThrow('background_disconnected')
})
