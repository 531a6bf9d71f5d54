import { Agent as HttpAgent, type IncomingMessage, request as httpRequest, type RequestOptions } from 'node:http'
import { Agent as HttpsAgent, request as httpsRequest } from 'node:https'
import { pipeline, type Readable } from 'node:stream'
import { createBrotliDecompress, createGunzip, createInflate, createZstdDecompress } from 'node:zlib'

import { ExecError, type ExecReason } from '../base/execError.ts'
import { errorCode } from '../base/systemError.ts'
import { answering, checkedUrl, checkProxyTarget, publicAddresses } from './target.ts'

export interface WebFetchOptions {
  readonly signal: AbortSignal
  /** Asked before every request, those after a redirect included; it throws to refuse one. */
  readonly mayVisit?: (url: URL) => void | Promise<void>
  /** Origins that the person approved although they lie on this computer or in the network around it. */
  readonly approvedOrigins?: readonly string[]
  /** All requests of this process go through the person's proxy, which then resolves the names. */
  readonly usesProxy?: boolean
  readonly accept?: string
  /** What is longer is cut off. */
  readonly maxBytes?: number
  readonly timeoutMs?: number
}

export interface WebDocument {
  /** Where the redirects ended. */
  readonly url: string
  /** In lower case and without parameters. */
  readonly contentType: string
  readonly charset: string | undefined
  readonly bytes: Buffer
  readonly truncated: boolean
}

const MAX_REDIRECTS = 5
const MAX_BYTES = 10 * 1024 * 1024
const TIMEOUT_MS = 30_000

/**
 * Reads a public page or file as anybody without an account would: no cookies, nothing private on the way, and each
 * connection goes to just the address that was checked.
 */
export async function webFetch(address: string, options: WebFetchOptions): Promise<WebDocument> {
  const timeout = AbortSignal.timeout(options.timeoutMs ?? TIMEOUT_MS)
  const signal = AbortSignal.any([options.signal, timeout])
  try {
    let url = targetOf(address, options)
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      await options.mayVisit?.(new URL(url.href))
      const response = await get(url, options, signal)
      const status = response.statusCode ?? 0
      const location = status >= 300 && status < 400 ? response.headers.location : undefined
      if (location === undefined) return await documentOf(url, response, options.maxBytes ?? MAX_BYTES)
      response.destroy()
      url = targetOf(URL.parse(location, url.href)?.href ?? '', options)
    }
    throw new ExecError('web_failed', 'redirect_limit')
  } catch (error) {
    if (error instanceof ExecError && error.reason !== 'cancelled') throw error
    if (options.signal.aborted) throw new ExecError('web_failed', 'cancelled', { cause: error })
    throw new ExecError('web_failed', timeout.aborted ? 'timeout' : reasonOf(error), { cause: error })
  }
}

function targetOf(address: string, options: WebFetchOptions): URL {
  const url = URL.parse(address)
  return url && isApproved(url, options) ? url : checkedUrl(address)
}

const isApproved = (url: URL, { approvedOrigins }: WebFetchOptions): boolean => approvedOrigins?.includes(url.origin) ?? false

async function get(url: URL, options: WebFetchOptions, signal: AbortSignal): Promise<IncomingMessage> {
  const route = await routeTo(url, options, signal)
  const { promise, resolve, reject } = Promise.withResolvers<IncomingMessage>()
  const headers = {
    accept: options.accept ?? 'text/html,application/xhtml+xml,text/*;q=0.9,*/*;q=0.5',
    'accept-encoding': 'gzip, deflate, br, zstd',
    'accept-language': 'en,zh;q=0.9,*;q=0.5',
    'user-agent': 'Mozilla/5.0 (compatible; VeskBot)',
  }
  const request = url.protocol === 'https:' ? httpsRequest : httpRequest
  request(url, { ...route, signal, headers }, resolve).on('error', reject).end()
  return promise
}

async function routeTo(url: URL, options: WebFetchOptions, signal: AbortSignal): Promise<RequestOptions> {
  // A connection of its own, as one kept open or shared might lead to an address that nobody checked.
  const agent = url.protocol === 'https:' ? new HttpsAgent() : new HttpAgent()
  if (isApproved(url, options)) return { agent }
  if (!options.usesProxy) return { agent, lookup: answering(await publicAddresses(url, signal)) }
  await checkProxyTarget(url, signal)
  return {}
}

async function documentOf(url: URL, response: IncomingMessage, maxBytes: number): Promise<WebDocument> {
  const status = response.statusCode ?? 0
  if (status < 200 || status > 299) {
    response.destroy()
    throw new ExecError('web_failed', 'http_status', { cause: new Error(`HTTP ${status}`) })
  }
  const [type = '', ...parameters] = (response.headers['content-type'] ?? 'application/octet-stream').split(';')
  const charset = parameters.map((parameter) => /^\s*charset="?([\w:.-]+)/i.exec(parameter)?.[1]).find(Boolean)
  return { url: url.href, contentType: type.trim().toLowerCase(), charset, ...(await readUpTo(maxBytes, decoded(response))) }
}

/** A small answer may unpack to any size, so the limit counts what comes out. */
async function readUpTo(maxBytes: number, body: Readable): Promise<{ bytes: Buffer; truncated: boolean }> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of body) {
    chunks.push(chunk)
    length += chunk.length
    // Leaving the loop ends the stream and with it the connection.
    if (length > maxBytes) break
  }
  return { bytes: Buffer.concat(chunks).subarray(0, maxBytes), truncated: length > maxBytes }
}

const decoders = { gzip: createGunzip, 'x-gzip': createGunzip, deflate: createInflate, br: createBrotliDecompress, zstd: createZstdDecompress }

function decoded(response: IncomingMessage): Readable {
  const encoding = (response.headers['content-encoding'] ?? 'identity').trim().toLowerCase()
  if (encoding === 'identity') return response
  const decoder = Object.entries(decoders).find(([name]) => name === encoding)?.[1]
  if (!decoder) throw new ExecError('web_failed', 'body_failed', { cause: new Error(`Unknown encoding ${encoding}`) })
  // A fault on either side reaches whoever reads the decoded stream.
  return pipeline(response, decoder(), () => {})
}

function reasonOf(error: unknown): ExecReason {
  const code = errorCode(error) ?? ''
  if (/^(ENOTFOUND|EAI_)/.test(code)) return 'dns_failed'
  if (/^(ERR_TLS|ERR_SSL|CERT_|DEPTH_ZERO|SELF_SIGNED|UNABLE_TO)/.test(code)) return 'tls_failed'
  return code.startsWith('Z_') || code.startsWith('ERR__ERROR') ? 'body_failed' : 'connection_failed'
}
