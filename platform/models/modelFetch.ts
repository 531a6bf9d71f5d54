import { ModelFailure } from './failure.ts'

const MAX_REDIRECTS = 5
/** Far above the longest reply, each word of which comes with a few hundred bytes around it. */
const MAX_ANSWER_BYTES = 256 * 1024 * 1024
const MAX_REFUSAL_BYTES = 1024 * 1024

/**
 * `fetch` for requests that carry keys and conversations to a server that a person named: a redirect takes them to no
 * other server, and an answer without an end does not fill the memory.
 */
export async function modelFetch(address: string | URL | Request, init: RequestInit = {}, maxBytes = MAX_ANSWER_BYTES): Promise<Response> {
  let url = new URL(address instanceof Request ? address.url : address)
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const response = await fetch(url, { ...init, redirect: 'manual' })
    const location = response.status >= 300 && response.status < 400 ? response.headers.get('location') : null
    if (location === null) return limited(response, response.ok ? maxBytes : MAX_REFUSAL_BYTES)
    await response.body?.cancel()
    const target = new URL(location, url)
    if (!isSameServer(url, target)) throw new ModelFailure('provider_rejected', `Redirected to ${target.origin}`)
    url = target
  }
  throw new ModelFailure('provider_rejected', 'Redirected too often')
}

/** Behind another port of the same host may be somebody else's program. Only the step from http to https changes it by itself. */
function isSameServer(from: URL, to: URL): boolean {
  const isUpgrade = from.protocol === 'http:' && to.protocol === 'https:' && !from.port && !to.port
  return from.hostname === to.hostname && (from.origin === to.origin || isUpgrade)
}

function limited(response: Response, maxBytes: number): Response {
  if (!response.body) return response
  let left = maxBytes
  const count = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      left -= chunk.length
      if (left < 0) throw new ModelFailure('provider_error', 'The answer has no end')
      controller.enqueue(chunk)
    },
  })
  return new Response(response.body.pipeThrough(count), response)
}
