import { legacyEndpointProbe, sseFrameLimit } from './eventStream.ts'

/** The largest answer, and the largest single event of a stream. */
export const MAX_RESPONSE_BYTES = 8 * 1024 * 1024

type Reader = ReadableStreamDefaultReader<Uint8Array>

/** The media type of a response without its parameters. */
export const mediaTypeOf = (response: Response): string => (response.headers.get('content-type') ?? '').split(';', 1)[0]?.trim().toLowerCase() ?? ''

/** The same response, from which nobody can be given more than they can hold. `onLegacy` is told of a server that speaks only the older transport. */
export async function boundedMcpResponse(response: Response, signal: AbortSignal, maximum = MAX_RESPONSE_BYTES, onLegacy?: () => void): Promise<Response> {
  if (!response.body || mediaTypeOf(response) !== 'text/event-stream') return boundedBodyResponse(response, signal, maximum)
  const reader = response.body.getReader()
  return boundedSseResponse(response, reader, signal, maximum, onLegacy ? await probe(reader, signal, onLegacy) : [])
}

/** Reads as much of a stream as tells the two transports apart. */
async function probe(reader: Reader, signal: AbortSignal, onLegacy: () => void): Promise<Uint8Array[]> {
  const inspect = legacyEndpointProbe()
  const chunks: Uint8Array[] = []
  const onAbort = (): void => void reader.cancel(signal.reason).catch(() => {})
  signal.addEventListener('abort', onAbort, { once: true })
  try {
    for (;;) {
      const { done, value } = await reader.read()
      signal.throwIfAborted()
      if (done) return chunks
      chunks.push(value)
      const verdict = inspect(value)
      if (verdict === 'modern') return chunks
      if (verdict !== 'legacy') continue
      onLegacy()
      await reader.cancel().catch(() => {})
      throw new Error('MCP legacy SSE endpoint')
    }
  } finally {
    signal.removeEventListener('abort', onAbort)
  }
}

export async function boundedBodyResponse(response: Response, signal: AbortSignal, maximum = MAX_RESPONSE_BYTES): Promise<Response> {
  if (!response.body) return response
  const reader = response.body.getReader()
  const onAbort = (): void => void reader.cancel(signal.reason).catch(() => {})
  signal.addEventListener('abort', onAbort, { once: true })
  try {
    const declared = response.headers.get('content-length') ?? ''
    if (/^\d+$/.test(declared) && Number(declared) > maximum) throw new Error('MCP response exceeds size limit')
    const chunks: Uint8Array[] = []
    let total = 0
    for (;;) {
      const { done, value } = await reader.read()
      signal.throwIfAborted()
      if (done) break
      total += value.length
      if (total > maximum) throw new Error('MCP response exceeds size limit')
      chunks.push(value)
    }
    return withBody(response, Buffer.concat(chunks))
  } finally {
    signal.removeEventListener('abort', onAbort)
    await reader.cancel().catch(() => {})
    reader.releaseLock()
  }
}

/** Reads from the network only what is asked for. `initialChunks` were read already and come first. */
export function boundedSseResponse(response: Response, reader: Reader, signal: AbortSignal, maximum = MAX_RESPONSE_BYTES, initialChunks: readonly Uint8Array[] = []): Response {
  const inspect = sseFrameLimit(maximum)
  const kept = [...initialChunks]
  let end: (reason?: unknown) => void = () => {}
  const stream = new ReadableStream<Uint8Array>({
    start(controller) {
      const onAbort = (): void => {
        controller.error(signal.reason)
        end(signal.reason)
      }
      end = (reason) => {
        end = () => {}
        signal.removeEventListener('abort', onAbort)
        reader.cancel(reason).catch(() => {}).finally(() => reader.releaseLock())
      }
      signal.addEventListener('abort', onAbort, { once: true })
      if (signal.aborted) onAbort()
    },
    async pull(controller) {
      try {
        const value = kept.shift() ?? (await reader.read()).value
        if (signal.aborted) return
        if (value === undefined) {
          controller.close()
          return end()
        }
        inspect(value)
        controller.enqueue(value)
      } catch (error) {
        if (signal.aborted) return
        controller.error(error)
        end(error)
      }
    },
    cancel: (reason) => end(reason),
  }, { highWaterMark: 0 })
  return withBody(response, stream)
}

function withBody(response: Response, body: Buffer<ArrayBuffer> | ReadableStream<Uint8Array>): Response {
  const { status, statusText, headers, url, redirected, type } = response
  const made = new Response(body, { status, statusText, headers })
  // Whoever follows a redirect or reports a failure looks at these, and no constructor takes them.
  return Object.defineProperties(made, { url: { value: url }, redirected: { value: redirected }, type: { value: type } })
}
