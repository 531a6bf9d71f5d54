import { once } from 'node:events'
import { createServer } from 'node:net'

import { userText } from './message.ts'
import type { ModelApi } from './providers.ts'
import { streamModel } from './stream.ts'

const ANSWER = [
  'HTTP/1.1 200 OK', 'content-type: text/event-stream', 'connection: close', '',
  'data: {"choices":[{"index":0,"delta":{"content":"Yes"},"finish_reason":"stop"}]}', '', '',
].join('\r\n')

/** Reads one reply from a server of its own, so that all the code for the first real one is loaded. */
export async function rehearse(api: ModelApi): Promise<void> {
  const server = createServer((socket) => {
    socket.on('error', () => {})
    socket.once('data', () => socket.end(ANSWER))
  })
  server.listen(0, '127.0.0.1')
  try {
    await once(server, 'listening')
    const address = server.address()
    if (typeof address !== 'object' || !address) return
    const provider = { api, baseUrl: `http://127.0.0.1:${address.port}` }
    const reply = streamModel({ provider, model: 'none', messages: [userText('Ready?')], signal: AbortSignal.timeout(5000) })
    // Only one of the protocols has such replies; the others refuse it when they have read it.
    await reply.next().catch(() => {})
    await reply.return()
  } finally {
    server.close()
  }
}
