/*
 * Checks a proxy in two stages: a plain TCP connection to its address, then a HEAD request to the
 * destination, with each result turned into one reason next to the address. Running out of time is
 * an ordinary result at either stage, while a cancel by the caller rejects the whole test.
 */
import { once } from 'node:events'
import { connect } from 'node:net'

import type { NetworkProxyTest } from '#contract/app/network.ts'
import { proxyRefusal } from '#platform/models/failure.ts'

const PROXY_TIMEOUT_MS = 5000
const DESTINATION_TIMEOUT_MS = 10_000

/** Tries whether the proxy is there and whether a destination answers through it, with whatever status. */
export async function testProxy(address: string, destination: string, signal: AbortSignal): Promise<NetworkProxyTest> {
  const outcome = (reason: NetworkProxyTest['reason']): NetworkProxyTest => ({ ok: reason === 'connected', reason, address })
  if (!await accepts(new URL(address), signal)) return outcome('proxy_unavailable')
  const timeout = AbortSignal.timeout(DESTINATION_TIMEOUT_MS)
  try {
    const response = await fetch(destination, { method: 'HEAD', redirect: 'manual', signal: AbortSignal.any([signal, timeout]) })
    return outcome(response.status === 407 ? 'proxy_auth_failed' : 'connected')
  } catch (error) {
    // The caller's signal and the timeout end the request through one combined signal, so the
    // caller's is looked at first. Without this a cancelled test would come back as an unreachable
    // destination.
    signal.throwIfAborted()
    if (timeout.aborted) return outcome('timeout')
    return outcome(proxyRefusal(error) === 407 ? 'proxy_auth_failed' : 'destination_unavailable')
  }
}

async function accepts({ hostname, port, protocol }: URL, signal: AbortSignal): Promise<boolean> {
  // A URL keeps the brackets of an IPv6 host, so [::1] becomes ::1 for the socket. A port that is
  // the scheme's default is empty in a URL, Number('') gives 0, and 443 or 80 takes its place.
  const socket = connect({ host: hostname.replaceAll(/[[\]]/g, ''), port: Number(port) || (protocol === 'https:' ? 443 : 80) })
  try {
    await once(socket, 'connect', { signal: AbortSignal.any([signal, AbortSignal.timeout(PROXY_TIMEOUT_MS)]) })
    return true
  } catch {
    signal.throwIfAborted()
    return false
  } finally {
    socket.destroy()
  }
}
