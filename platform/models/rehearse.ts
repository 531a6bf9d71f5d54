import { userText } from './message.ts'
import type { ModelApi } from './providers.ts'
import { streamModel } from './stream.ts'

/** Ends in a comment, which swallows the path that a client adds. */
const REPLY = 'data: {"choices":[{"index":0,"delta":{"content":"Yes"},"finish_reason":"stop"}]}\n\n:'

/** Reads a reply that needs no server, so that all the code for the first real one is loaded. */
export async function rehearse(api: ModelApi): Promise<void> {
  const provider = { api, baseUrl: `data:text/event-stream,${encodeURIComponent(REPLY)}` }
  const reply = streamModel({ provider, model: 'none', messages: [userText('Ready?')], signal: new AbortController().signal })
  // Only one of the protocols has such replies; the others refuse it when they have read it.
  await reply.next().catch(() => {})
  await reply.return()
}
