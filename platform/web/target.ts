import { lookup } from 'node:dns/promises'
import { isIP, type LookupFunction } from 'node:net'

import { ExecError } from '../base/execError.ts'
import { untilAborted } from '../base/wait.ts'
import { isFakeAddress, isPublicAddress } from './address.ts'

export interface ResolvedAddress {
  readonly address: string
  readonly family: number
}

/** How long a name may take to resolve before the person's proxy, which resolves it anyway, is trusted with it. */
const PROXY_TARGET_LOOKUP_MS = 2_000

/** The URL without its fragment, if a Bot may go there as far as the text tells. */
export function checkedUrl(text: string): URL {
  const url = URL.parse(text)
  if (!url) throw new ExecError('web_blocked', 'unsupported_url')
  const host = hostOf(url)
  const isWeb = url.protocol === 'http:' || url.protocol === 'https:'
  if (!isWeb || url.username || url.password || host.endsWith('.') || /(?:^|\.)(?:localhost|local)$/.test(host)) {
    throw new ExecError('web_blocked', 'unsupported_url')
  }
  if (isIP(host) && !isPublicAddress(host)) throw new ExecError('web_blocked', 'private_address')
  url.hash = ''
  return url
}

/**
 * The addresses of a URL that passed `checkedUrl`, none of which lies in a private network. Connect to one of them and
 * not to the name, which may resolve differently the next time.
 */
export async function publicAddresses(url: URL, signal: AbortSignal): Promise<ResolvedAddress[]> {
  signal.throwIfAborted()
  const host = hostOf(url)
  const family = isIP(host)
  if (family) return [{ address: host, family }]
  const addresses = await waitForWeb(lookup(host, { all: true, order: 'verbatim' }), signal)
  const isAllowed = addresses.length > 0 && addresses.every(({ address }) => isPublicAddress(address) || isFakeAddress(address))
  if (!isAllowed) throw new ExecError('web_blocked', 'private_address')
  return addresses
}

/** Makes a connection go to addresses that were checked, whatever the name resolves to by now. */
export const answering = (addresses: ResolvedAddress[]): LookupFunction => (_, { all }, callback) => {
  if (all) callback(null, addresses)
  else callback(null, addresses[0]?.address ?? '', addresses[0]?.family)
}

/** Refuses a target that plainly lies in a private network, for requests whose names the person's proxy resolves. */
export async function checkProxyTarget(url: URL, signal: AbortSignal): Promise<void> {
  const checked = checkedUrl(url.href)
  try {
    await publicAddresses(checked, AbortSignal.any([signal, AbortSignal.timeout(PROXY_TARGET_LOOKUP_MS)]))
  } catch (error) {
    signal.throwIfAborted()
    if (error instanceof ExecError && error.reason === 'private_address') throw error
  }
}

export async function assertPublicWebTarget(text: string, signal: AbortSignal): Promise<void> {
  await checkProxyTarget(checkedUrl(text), signal)
}

/** The outcome of `work`, or a cancellation as soon as the signal fires; the work itself goes on. */
export async function waitForWeb<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  try {
    return await untilAborted(work, signal)
  } catch (error) {
    throw signal.aborted ? new ExecError('web_failed', 'cancelled') : error
  }
}

export const hostOf = (url: URL): string => url.hostname.replace(/^\[|\]$/g, '').toLowerCase()
