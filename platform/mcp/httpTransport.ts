import { type AuthProvider, type FetchLike, SSEClientTransport, StreamableHTTPClientTransport, type Transport } from '@modelcontextprotocol/client'

import { boundedMcpResponse, MAX_RESPONSE_BYTES, mediaTypeOf } from './boundedResponse.ts'

export interface HttpTransportOptions {
  readonly url: string
  /** Sent to the server itself and to nobody else. */
  readonly headers?: Readonly<Record<string, string>>
  readonly auth?: AuthProvider | undefined
  /** Ends everything that is under way. */
  readonly signal: AbortSignal
  readonly startupTimeoutMs: number
  /** The older one has a stream of events beside the requests. */
  readonly kind: 'streamable' | 'sse'
  /** The server seems to speak only the older transport. */
  readonly onLegacy?: () => void
  /** Each answer of the server itself. */
  readonly onStatus?: (status: number) => void
  readonly fetch?: FetchLike
}

const sentWith = new WeakMap<Response, string>()

/** The bearer token that a request was refused with. Others may have been sent with a newer one meanwhile. */
export const refusedToken = (response: Response): string | undefined => sentWith.get(response)?.replace(/^Bearer /i, '')

const REQUEST_MS = 30_000
const RESUMED_STREAM_MS = 5 * 60_000

/** Speaks with a remote server, whose answers can neither flood this process nor lead its requests elsewhere. */
export function createHttpTransport(options: HttpTransportOptions): Transport {
  const { url, auth, kind } = options
  const common = { redirectPolicy: 'same-origin', requestInit: {}, fetch: guardedFetch(options), ...(auth && { authProvider: auth }) } as const
  if (kind === 'sse') return new SSEClientTransport(new URL(url), common)
  return new StreamableHTTPClientTransport(new URL(url), { ...common, onInsufficientScope: 'throw' })
}

function guardedFetch({ url, headers: own = {}, signal, startupTimeoutMs, onLegacy, onStatus, fetch: send = fetch }: HttpTransportOptions): FetchLike {
  const { origin } = new URL(url)
  return async (target, init = {}) => {
    const headers = new Headers(init.headers)
    const method = (init.method ?? 'GET').toUpperCase()
    const message = typeof init.body === 'string' ? methodOf(init.body) : undefined
    const wantsEvents = headers.get('accept')?.includes('text/event-stream') === true
    // What the sign-in asks for on the same site is neither a message nor a stream, and gets no key.
    const isOwn = new URL(target).origin === origin && (wantsEvents || message !== undefined || method === 'DELETE')
    if (isOwn) for (const [name, value] of Object.entries(own)) if (!headers.has(name)) headers.set(name, value)
    const isInitialize = method === 'POST' && message === 'initialize'
    const isResumed = method === 'GET' && headers.has('last-event-id')
    const isEndless = (method === 'GET' && wantsEvents && !isResumed) || message === 'tools/call'
    const deadline = isResumed ? RESUMED_STREAM_MS : isInitialize ? startupTimeoutMs : REQUEST_MS
    const signals = [signal, ...(isEndless ? [] : [AbortSignal.timeout(deadline)]), ...(init.signal ? [init.signal] : [])]
    const joined = AbortSignal.any(signals)
    const response = await send(target, { ...init, headers, signal: joined, ...(isOwn && { redirect: 'manual' }) })
    if (!isOwn) return boundedMcpResponse(response, joined)
    onStatus?.(response.status)
    const type = mediaTypeOf(response)
    const legacy = isInitialize ? onLegacy : undefined
    const isStrange = response.status === 200 && type !== 'application/json' && type !== 'text/event-stream'
    if (legacy && (response.status === 404 || response.status === 405 || isStrange)) legacy()
    const bounded = await boundedMcpResponse(response, joined, MAX_RESPONSE_BYTES, response.status === 200 ? legacy : undefined)
    if (response.status === 401) sentWith.set(bounded, headers.get('authorization') ?? '')
    return bounded
  }
}

/** Of a JSON-RPC message; an empty text for an answer or a batch. */
function methodOf(body: string): string | undefined {
  if (!body.includes('"jsonrpc"')) return undefined
  try {
    const message: unknown = JSON.parse(body)
    return typeof message === 'object' && message !== null && 'method' in message && typeof message.method === 'string' ? message.method : ''
  } catch {
    return undefined
  }
}
