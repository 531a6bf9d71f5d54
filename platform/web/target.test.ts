/*
 * Checks which hosts and addresses count as private or public, and which targets a web request may
 * have. The tables cover judgements made from the text alone; the last two tests go through name
 * resolution, with `lookup` replaced so that no real DNS is asked. Each of those sets the answer
 * it needs, as the mock is reset before every test.
 */
import dns from 'node:dns/promises'
import { syncBuiltinESMExports } from 'node:module'

import { afterAll, beforeEach, expect, it, vi } from 'vitest'

import { browserPrivateNetworkHost, isPublicAddress, privateNetworkHost, privateNetworkOrigin } from './address.ts'
import { assertPublicWebTarget, checkedUrl, publicAddresses, waitForWeb } from './target.ts'

const lookup = vi.spyOn(dns, 'lookup')
// `target.ts` imports `lookup` by name, and such a binding sees the spy on the default export only
// after this call. Restoring needs the same call again.
syncBuiltinESMExports()
afterAll(() => {
  lookup.mockRestore()
  syncBuiltinESMExports()
})
/**
 * Every address is labelled family 4, which is enough here because the checks read only `address`.
 */
const resolveTo = (...addresses: string[]) =>
  vi.mocked(lookup as (name: string, options: object) => Promise<object>).mockResolvedValue(addresses.map((address) => ({ address, family: 4 })))
beforeEach(() => void lookup.mockReset())

/**
 * A signal that does not fire, as nobody keeps its controller.
 */
const never = new AbortController().signal

it.each([
  ['10.1.2.3', true, true], ['172.31.0.1', true, true], ['172.32.0.1', false, false], ['127.0.0.1', false, false], ['010.0.0.1', true, true],
  ['100.64.0.1', false, true], ['::ffff:100.64.0.1', false, false], ['::ffff:192.168.0.1', true, true],
  ['[FE80::1]', true, true], ['fe80::1%eth0', false, false], ['fd00::1', true, true], ['::1', false, false],
  ['Printer.local.', true, true], ['local', false, false], ['a.localhost', false, false], ['user@a.local', false, false],
  ['laptop.tail1234.ts.net', false, true], ['tail1234.ts.net', false, false],
])('%s is a private host: %s, for a browser: %s', (host, isPrivate, isPrivateForBrowser) => {
  expect([privateNetworkHost(host) !== undefined, browserPrivateNetworkHost(host) !== undefined]).toEqual([isPrivate, isPrivateForBrowser])
})

// The expected origin always names its port, 443 for `wss` and 80 for `http`, and drops the path.
// A URL with a user name gives none, even for a private host.
it.each([
  ['wss://[FD12::A]', 'https://[fd12::a]:443'],
  ['http://192.168.0.1/path', 'http://192.168.0.1:80'],
  ['http://me@192.168.0.1', undefined],
  ['ftp://192.168.0.1', undefined],
  ['https://example.com', undefined],
])('the private origin of %s is %s', (url, origin) => expect(privateNetworkOrigin(url)).toBe(origin))

it.each([
  ['8.8.8.8', true], ['100.127.255.255', false], ['169.254.169.254', false], ['198.18.0.1', false], ['255.255.255.255', false],
  ['2606:4700::1111', true], ['2001:db8::1', false], ['2001:0:1::', false], ['2002:7f00:1::', false], ['::1', false], ['fd00::1', false],
  ['::ffff:8.8.8.8', true], ['::ffff:808:808', true], ['::FFFF:127.0.0.1', false], ['::ffff:7f00:1', false], ['example.com', false],
])('%s is public: %s', (address, isPublic) => expect(isPublicAddress(address)).toBe(isPublic))

it.each([
  ['https://example.com/a#b', undefined], ['no url', 'unsupported_url'], ['file:///etc/passwd', 'unsupported_url'], ['http://a:b@example.com', 'unsupported_url'],
  ['http://localhost', 'unsupported_url'], ['http://a.local', 'unsupported_url'], ['http://example.com./', 'unsupported_url'],
  ['http://127.1', 'private_address'], ['http://0x7f000001', 'private_address'], ['http://017700000001', 'private_address'], ['http://[::ffff:127.0.0.1]', 'private_address'],
  ['http://198.18.0.1', 'private_address'],
])('%s as a target: %s', (url, reason) => {
  if (reason) expect(() => checkedUrl(url)).toThrow(expect.objectContaining({ code: 'web_blocked', reason }))
  else expect(checkedUrl(url).href).toBe('https://example.com/a')
})

it('refuses names that lead into a private network, also beside public addresses', async () => {
  const url = new URL('https://example.com')
  // One private address among public ones is enough to refuse the name.
  resolveTo('8.8.8.8', '10.0.0.1')
  await expect(publicAddresses(url, never)).rejects.toMatchObject({ code: 'web_blocked', reason: 'private_address' })
  await expect(assertPublicWebTarget(url.href, never)).rejects.toMatchObject({ reason: 'private_address' })
  // No address at all is refused as well; `every` alone would accept an empty list.
  resolveTo()
  await expect(publicAddresses(url, never)).rejects.toMatchObject({ reason: 'private_address' })
  resolveTo('198.18.3.4')
  await expect(publicAddresses(url, never)).resolves.toEqual([{ address: '198.18.3.4', family: 4 }])
})

it('leaves to a proxy the names that are unknown here, and waits for nobody who has gone', async () => {
  // A failed lookup is no proof of a private target, so only `private_address` and the caller's
  // abort get through.
  vi.mocked(lookup).mockRejectedValue(new Error('ENOTFOUND'))
  await expect(assertPublicWebTarget('https://example.com', never)).resolves.toBeUndefined()
  const gone = AbortSignal.abort(new Error('gone'))
  await expect(assertPublicWebTarget('https://example.com', gone)).rejects.toThrow('gone')
  // The promise never settles, so the test ends only if the signal is heeded.
  await expect(waitForWeb(new Promise(() => {}), gone)).rejects.toMatchObject({ code: 'web_failed', reason: 'cancelled' })
})
