/*
 * Runs the update check against a stubbed `fetch`, with 1.9.0 as the installed version, and
 * compares its whole answer for each kind of reply from the publisher.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { checkUpdates } from './checkUpdates.ts'

afterEach(() => vi.unstubAllGlobals())

const url = 'https://example.com/veskbot'
/**
 * All these builds get the same address, so the expected `url` holds on whichever of them the test
 * runs.
 */
const builds = ['darwin-x64', 'darwin-arm64', 'win32-x64', 'win32-arm64', 'linux-x64', 'linux-arm64']
const downloads = Object.fromEntries(builds.map((build) => [build, url]))
const files = { 'linux-x64': { size: 1, sha256: '0'.repeat(64) } }
const check = (feed?: string) => checkUpdates({ feed, currentVersion: '1.9.0', signal: AbortSignal.timeout(5000) })

// 1.10.0 has to count as newer than 1.9.0, which a comparison as text would get wrong. `undefined`
// makes the stub answer with 404.
test.each([
  [{ version: '1.10.0', downloads }, { status: 'available', version: '1.10.0', url }],
  [{ version: '1.10.0', downloads, notes: '{}', files }, { status: 'available', version: '1.10.0', url }],
  [{ version: '1.10.0', downloads: {} }, { status: 'no_download', version: '1.10.0' }],
  [{ version: '1.9.0', downloads }, { status: 'current', version: '1.9.0' }],
  [{ version: '1.8.7', downloads }, { status: 'current', version: '1.8.7' }],
  [undefined, { status: 'not_ready' }],
])('the publisher tells of %j', async (manifest, result) => {
  const asked = vi.fn<(address: URL) => Promise<Response>>(async () => (manifest ? Response.json(manifest) : new Response('', { status: 404 })))
  vi.stubGlobal('fetch', asked)
  expect(await check('https://example.com/releases')).toEqual({ currentVersion: '1.9.0', ...result })
  // The feed was given without a closing slash, and its last segment must still be part of the
  // address.
  expect(String(asked.mock.calls[0]?.[0])).toBe('https://example.com/releases/release.json')
})

test('nobody is asked where no publisher is known', async () => {
  const asked = vi.fn()
  vi.stubGlobal('fetch', asked)
  expect(await check()).toEqual({ currentVersion: '1.9.0', status: 'unavailable' })
  expect(asked).not.toHaveBeenCalled()
})
