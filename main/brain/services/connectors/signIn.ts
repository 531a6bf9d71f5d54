/*
 * Runs one OAuth sign-in with a short-lived HTTP server on the loopback address as the place to
 * which the browser returns. The library's `auth` is called once to begin and, unless that was
 * enough, again with the code that the callback brought. The browser's request is held open until
 * the code has been exchanged, so that its page can tell the real result. One signal, made of the
 * caller's and the time limit, bounds the whole flow up to the cleaning up.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'

import type { FetchLike } from '@modelcontextprotocol/client'

import { untilAborted } from '#platform/base/wait.ts'

import { ConnectorAuthenticationError, createConnectorOAuthProvider, type SignInStore } from './oauthProvider.ts'

/**
 * `SignIns` reckons the `expiresAt` that it gives out from the same limit.
 */
export const SIGN_IN_MS = 5 * 60_000
const CALLBACK = '/oauth/callback'
const MAX_CODE = 8192

export interface SignInOptions {
  readonly url: string
  readonly storage: SignInStore
  readonly openExternal: (url: string) => Promise<void>
  readonly fresh: boolean
  readonly signal: AbortSignal
}

interface Callback {
  readonly code: string
  readonly issuer: string | undefined
}

/** Lets the person sign in to a connection in their browser, which comes back to a page of this process. Ends with new tokens in the store. */
export async function authorizeConnectorOAuth({ url, storage, openExternal, fresh, signal: given }: SignInOptions, send: FetchLike = fetch): Promise<void> {
  const { auth } = await import('@modelcontextprotocol/client')
  const signal = AbortSignal.any([given, AbortSignal.timeout(SIGN_IN_MS)])
  signal.throwIfAborted()
  const state = randomBytes(32).toString('base64url')
  const callback = Promise.withResolvers<Callback>()
  // The callback can be declined before anybody waits for the promise; without this handler Node
  // would take that for an unhandled rejection.
  callback.promise.catch(() => {})
  let held: ServerResponse | undefined
  let origin = ''
  const server = createServer((request, response) => {
    const query = queryOf(request, origin, state)
    // A request that doesn't belong to this sign-in is refused, and the sign-in goes on waiting.
    if (!query) return answer(response, 400, 'Authorization could not be verified.')
    const code = query.get('code') ?? ''
    if (query.has('error') || code === '' || code.length > MAX_CODE) {
      answer(response, 400, 'Authorization was declined.')
      // Ends the sign-in if no code has come yet; once one was taken, the promise is settled and
      // this changes nothing.
      return callback.reject(new ConnectorAuthenticationError())
    }
    // Only the first code counts, and `held` stays set from then on.
    if (held) return answer(response, 409, 'Authorization is already being processed.')
    held = response
    callback.resolve({ code, issuer: query.get('iss') || undefined })
  })
  try {
    // Port 0 lets the system choose a free one, so the redirect address can be built only after
    // the server listens.
    server.listen(0, '127.0.0.1')
    await untilAborted(once(server, 'listening'), signal)
    const address = server.address()
    origin = `127.0.0.1:${typeof address === 'object' ? address?.port : ''}`
    const provider = await createConnectorOAuthProvider(storage, { redirectUrl: `http://${origin}${CALLBACK}`, state, open: openExternal, fresh })
    // Requests get the signal as well, so that a cancelled sign-in stops them and not just the
    // waiting for them.
    const fetchFn: FetchLike = (target, init) => send(target, { ...init, signal: AbortSignal.any([signal, ...(init?.signal ? [init.signal] : [])]) })
    const step = (answered: Partial<Callback> = {}) =>
      untilAborted(auth(provider, { serverUrl: url, fetchFn, ...(answered.code && { authorizationCode: answered.code }), ...(answered.issuer && { iss: answered.issuer }) }), signal)
    // The first step can be enough by itself, in which case no callback is awaited and `held`
    // stays empty.
    if ((await step()) !== 'AUTHORIZED' && (await step(await untilAborted(callback.promise, signal))) !== 'AUTHORIZED') throw new ConnectorAuthenticationError()
    if (held) answer(held, 200, 'You can return to Vesk Bot.')
  } catch (error) {
    // After an abort its reason is thrown, whatever error came of it; other failures leave as a
    // `ConnectorAuthenticationError`.
    signal.throwIfAborted()
    throw error instanceof ConnectorAuthenticationError ? error : new ConnectorAuthenticationError({ cause: error })
  } finally {
    if (held && !held.writableEnded) answer(held, 400, 'Authorization could not be completed. Return to Vesk Bot to try again.')
    // Gives the page up to a second to reach the browser before all connections are cut.
    if (held) await untilAborted(once(held, 'close'), AbortSignal.timeout(1000)).catch(() => {})
    server.closeAllConnections()
    await new Promise((resolve) => server.close(resolve))
  }
}

/** The query of a callback that is really the one waited for. */
function queryOf({ method, headers, url = '' }: IncomingMessage, origin: string, state: string): URLSearchParams | undefined {
  const target = URL.parse(url, `http://${origin}`)
  if (method !== 'GET' || headers.host !== origin || target?.pathname !== CALLBACK) return undefined
  const [given, expected] = [Buffer.from(target.searchParams.get('state') ?? ''), Buffer.from(state)]
  // `timingSafeEqual` throws on buffers of different lengths, so these are compared first.
  return given.length === expected.length && timingSafeEqual(given, expected) ? target.searchParams : undefined
}

/**
 * `sentence` goes into the HTML as it is, so it has to be fixed text without markup.
 */
function answer(response: ServerResponse, status: number, sentence: string): void {
  const color = status === 200 ? '#1a7f4b' : '#b3261e'
  response
    .writeHead(status, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff', Connection: 'close' })
    .end(`<!doctype html><html lang="en"><meta charset="utf-8"><title>Vesk Bot</title>
<body style="font:18px system-ui;display:grid;place-items:center;min-height:90vh;color-scheme:light dark"><p style="color:${color}">${sentence}</p></body></html>`)
}
