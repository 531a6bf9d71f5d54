/*
 * Runs an HTTP proxy that accepts connections on a socket file or a loopback port. A CONNECT
 * request becomes a raw tunnel, and a plain http request is sent on as a new request. Both first
 * get their outgoing socket from one gate, which applies the rules and then connects directly or
 * through a further proxy. A refusal or failed connection comes back from there as an error, which
 * is turned into a 403 or 502 answer. Closing the proxy also cuts the connections that it still
 * holds.
 */
import { createServer, type IncomingMessage, request as httpRequest, type ServerResponse } from 'node:http'
import { connect, type Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { pipeline } from 'node:stream'

import { ExecError } from '../base/execError.ts'
import { answering, checkedUrl, checkProxyTarget, hostOf, publicAddresses } from '../web/target.ts'
import type { NetworkRules } from './sandbox.types.ts'

/**
 * One limit for the address checks and the connecting together, not for the traffic that follows.
 */
const CONNECT_MS = 30_000

export interface NetworkProxy {
  readonly port: number | undefined
  close(): void
}

/**
 * The only way out of one sandbox. It lets through what the rules name, and connects to the address that it checked. It
 * listens on a socket file, or without one on a port of this computer.
 */
export async function openNetworkProxy(rules: NetworkRules, socketFile?: string): Promise<NetworkProxy> {
  // Sockets accepted from clients, kept because `server.close()` only stops new ones and would
  // leave running tunnels open.
  const open = new Set<Socket>()
  const server = createServer((request, answer) => void forward(request, answer, rules))
  server.on('connect', (request: IncomingMessage, client: Duplex, head: Buffer) => void tunnel(request, client, head, rules))
  server.on('connection', (socket: Socket) => {
    open.add(socket)
    socket.once('close', () => open.delete(socket))
  })
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  server.once('error', reject)
  if (socketFile) server.listen(socketFile, resolve)
  else server.listen(0, '127.0.0.1', resolve)
  await promise
  // A string when listening on a socket file, so `port` is then undefined; otherwise it holds the
  // port that the system picked for 0.
  const address = server.address()
  return {
    port: typeof address === 'object' ? address?.port : undefined,
    close() {
      server.close()
      for (const socket of open) socket.destroy()
    },
  }
}

async function tunnel(request: IncomingMessage, client: Duplex, head: Buffer, rules: NetworkRules): Promise<void> {
  // Node leaves the socket of a CONNECT to this handler, and an error event without a listener
  // would end the process.
  client.on('error', () => client.destroy())
  try {
    // CONNECT names only host and port, so a scheme is put before them. URL drops port 80 as the
    // default of http: "example.com:80" has an empty `port`, which the fallback below restores.
    const target = URL.parse(`http://${request.url ?? ''}`)
    if (!target) throw new ExecError('web_blocked', 'unsupported_url')
    const server = await reach(target, Number(target.port || 80), rules)
    client.write('HTTP/1.1 200 Connection established\r\n\r\n')
    // Bytes that the client sent right behind its request; they have to go out before the pipeline
    // carries anything later.
    server.write(head)
    pipeline(client, server, client, () => {})
  } catch (error) {
    const { status, text } = refusal(error)
    client.end(`HTTP/1.1 ${status}\r\nContent-Type: text/plain\r\nConnection: close\r\n\r\n${text}\n`)
  }
}

async function forward(request: IncomingMessage, answer: ServerResponse, rules: NetworkRules): Promise<void> {
  try {
    const target = URL.parse(request.url ?? '')
    // Only absolute http addresses pass; a bare path such as "/index.html" doesn't parse and is
    // refused, too.
    if (target?.protocol !== 'http:') throw new ExecError('web_blocked', 'unsupported_url')
    const server = await reach(target, Number(target.port || 80), rules)
    const { 'proxy-authorization': _, 'proxy-connection': __, ...headers } = request.headers
    // Several sites may share an address, and only the one that was asked for is allowed.
    const own = { ...headers, host: target.host, connection: 'close' }
    // Uses the socket that `reach` has connected, so the name isn't looked up a second time.
    const onward = httpRequest(target, { method: request.method, headers: own, createConnection: () => server })
    onward.on('response', (response) => {
      answer.writeHead(response.statusCode ?? 502, response.headers)
      pipeline(response, answer, () => {})
    })
    onward.on('error', () => answer.destroy())
    pipeline(request, onward, () => {})
  } catch (error) {
    const { status, text } = refusal(error)
    answer.writeHead(Number.parseInt(status), { 'content-type': 'text/plain' }).end(`${text}\n`)
  }
}

function refusal(error: unknown): { status: string; text: string } {
  if (error instanceof ExecError && error.code === 'web_blocked') {
    return { status: '403 Forbidden', text: 'This address is not open to commands here.' }
  }
  return { status: '502 Bad Gateway', text: 'The address could not be reached.' }
}

/** A connection to a target that the rules allow. */
async function reach(target: URL, port: number, rules: NetworkRules): Promise<Socket> {
  const signal = AbortSignal.timeout(CONNECT_MS)
  const host = hostOf(target)
  try {
    // Compared as exact text, such as "localhost:3000", and before the other checks: an entry here
    // needs no match in `allow` and no public address.
    if (rules.local?.includes(`${host}:${port}`)) return await connected(connect({ host, port }), signal)
    if (!isAllowed(host, rules.allow)) throw new ExecError('web_blocked', 'domain_denied')
    const url = checkedUrl(target.href)
    if (rules.proxy) {
      await checkProxyTarget(url, signal)
      return await throughProxy(rules.proxy, `${target.hostname}:${port}`, signal)
    }
    const addresses = await publicAddresses(url, signal)
    return await connected(connect({ host, port, lookup: answering(addresses) }), signal)
  } catch (error) {
    // Reports only what was blocked; timeouts and failed connections just go on to the caller.
    if (error instanceof ExecError && error.code === 'web_blocked') rules.onRefused?.(`${host}:${port}`)
    throw error
  }
}

/**
 * "*.example.com" becomes the ending ".example.com": it admits "api.example.com", but neither
 * "example.com" nor "badexample.com".
 */
const isAllowed = (host: string, allow: NetworkRules['allow']): boolean =>
  allow === 'public' || allow.some((pattern) => (pattern.startsWith('*.') ? host.endsWith(pattern.slice(1)) : host === pattern))

async function connected(socket: Socket, signal: AbortSignal): Promise<Socket> {
  const { promise, resolve, reject } = Promise.withResolvers<Socket>()
  const giveUp = (): void => void socket.destroy(new Error('Timed out'))
  signal.addEventListener('abort', giveUp, { once: true })
  // The error listener stays after connecting, when a further reject has no effect, so that an
  // early error on the socket isn't left unhandled.
  socket.once('connect', () => resolve(socket)).on('error', reject)
  try {
    return await promise
  } finally {
    // Otherwise the timeout would destroy a connection that is long since in use.
    signal.removeEventListener('abort', giveUp)
  }
}

async function throughProxy(proxy: string, target: string, signal: AbortSignal): Promise<Socket> {
  const { hostname, port, username, password } = new URL(proxy)
  const credentials = Buffer.from(`${decodeURIComponent(username)}:${decodeURIComponent(password)}`).toString('base64')
  const { promise, resolve, reject } = Promise.withResolvers<Socket>()
  httpRequest({
    host: hostname, port: port || 80, method: 'CONNECT', path: target, signal, agent: false,
    headers: { host: target, ...(username && { 'proxy-authorization': `Basic ${credentials}` }) },
  })
    .on('connect', (response, socket: Socket, head: Buffer) => {
      // Some servers speak first, and their words may come along with the proxy's.
      socket.unshift(head)
      // Node emits "connect" for whatever status answers a CONNECT, so refusals arrive here as
      // well.
      if (response.statusCode === 200) resolve(socket)
      else reject(new ExecError('web_failed', response.statusCode === 407 ? 'proxy_auth_failed' : 'proxy_unavailable'))
    })
    .on('error', reject)
    .end()
  return promise
}
