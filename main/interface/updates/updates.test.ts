import { createHash } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer as createProxy, type RequestListener } from 'node:http'
import { createServer } from 'node:https'
import { type AddressInfo, connect, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { getCACertificates, setDefaultCACertificates } from 'node:tls'

import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'

import type { UpdateManifest } from '#contract/app/release.ts'
import type { DesktopUpdateState } from '#contract/desktop/updates.ts'

import { AppUpdater, type AppUpdaterOptions } from './appUpdater.ts'
import { updateBlocker } from './updateBlocker.ts'
import { UpdateClient } from './updateClient.ts'
import { UpdateProxy } from './updateProxy.ts'

const certificate = readFileSync(join(import.meta.dirname, 'fixtures', 'localhost.pem'), 'utf8')
const trusted = getCACertificates()
const closers: (() => unknown)[] = []
beforeAll(() => setDefaultCACertificates([...trusted, certificate]))
afterAll(() => setDefaultCACertificates(trusted))
afterEach(async () => {
  vi.useRealTimers()
  for (const close of closers.splice(0).reverse()) await close()
})

const logger = { info: () => {}, warn: () => {}, error: () => {} }
const NEW = 'the new program'
const notes = { zh: ['更快'], en: ['Faster'] }

async function listen(server: Server): Promise<number> {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  closers.push(() => server.close())
  return (server.address() as AddressInfo).port
}

/** A publisher's site, and an installed program that looks there. */
async function publish({ sent = NEW, ...own }: { sent?: string } & Partial<AppUpdaterOptions> = {}) {
  const answer: RequestListener = (request, response) => {
    const manifest: UpdateManifest = {
      version: '1.10.0',
      downloads: { 'linux-x64': `https://localhost:${port}/moved` },
      notes: JSON.stringify(notes),
      files: { 'linux-x64': { size: NEW.length, sha256: createHash('sha256').update(NEW).digest('hex') } },
    }
    if (request.url === '/feed/release.json') response.end(JSON.stringify(manifest))
    else if (request.url === '/moved') response.writeHead(302, { location: '/program' }).end()
    else response.end(sent)
  }
  const port = await listen(createServer({ key: certificate, cert: certificate }, answer))
  const folder = mkdtempSync(join(tmpdir(), 'updates-'))
  closers.push(() => rmSync(folder, { recursive: true }))
  const image = join(folder, 'program')
  writeFileSync(image, 'the old program')
  const proxy = new UpdateProxy(async () => null)
  closers.push(() => proxy.dispose())
  const client = new UpdateClient({
    feed: `https://localhost:${port}/feed`,
    userAgent: 'Test',
    build: 'linux-x64',
    image,
    connect: (signal) => proxy.connect(signal),
  })
  const updater = new AppUpdater({
    logger, currentVersion: '1.9.3', blocker: undefined, installable: true, client, shutdown: async () => true, relaunch: () => {}, ...own,
  })
  return { updater, proxy, folder, installed: () => readFileSync(image, 'utf8') }
}

const reached = (updater: AppUpdater, wanted: Partial<DesktopUpdateState>): Promise<void> =>
  vi.waitFor(() => expect(updater.state).toMatchObject(wanted))

test('a release is found, fetched through the chosen proxy alone, and takes its place when the application ends', async () => {
  const { updater, proxy, installed } = await publish()
  expect(await updater.run('check'), 'before the proxy is known').toMatchObject({ phase: 'error', error: 'network' })

  const passed: unknown[] = []
  const gate = createProxy()
  gate.on('connect', (request, socket) => {
    passed.push(request.headers['proxy-authorization'])
    const onward = connect(Number(new URL(`http://${request.url}`).port), '127.0.0.1', () => {
      socket.write('HTTP/1.1 200 Connection established\r\n\r\n')
      socket.pipe(onward).pipe(socket)
    })
  })
  proxy.set(`http://ann:s%40fe@127.0.0.1:${await listen(gate)}`)
  expect(await updater.run('check')).toEqual({
    phase: 'available', currentVersion: '1.9.3', version: '1.10.0', installable: true, notes, notice: false,
  })
  await updater.run('download')
  await reached(updater, { phase: 'downloaded', percent: 100, notice: true })
  expect(new Set(passed)).toEqual(new Set([`Basic ${Buffer.from('ann:s@fe').toString('base64')}`]))
  expect(installed()).toBe('the old program')
  updater.dispose()
  expect(installed()).toBe(NEW)
})

test.each([
  ['other content of the same length', 'the bad program'],
  ['more than was announced', `${NEW} and more`],
  ['less than was announced', 'the new'],
])('nothing is installed that the publisher did not describe: %s', async (_, sent) => {
  const { updater, proxy, folder, installed } = await publish({ sent })
  proxy.set(null)
  await updater.run('check')
  await updater.run('download')
  await reached(updater, { phase: 'error', error: 'download' })
  updater.dispose()
  expect(installed()).toBe('the old program')
  expect(readdirSync(folder)).toEqual(['program'])
})

test('an update waits while the application cannot stop, and is installed before the successor starts', async () => {
  const shutdown = vi.fn(async () => false)
  const started: string[] = []
  const { updater, proxy, installed } = await publish({ shutdown, relaunch: () => started.push(installed()) })
  proxy.set(null)
  await updater.run('check')
  await updater.run('download')
  await reached(updater, { phase: 'downloaded' })
  expect(await updater.run('install')).toMatchObject({ phase: 'downloaded', error: 'install', notice: true })
  expect(started).toEqual([])
  shutdown.mockResolvedValue(true)
  await updater.run('install')
  expect(started).toEqual([NEW])
})

test('checks of its own tell of a release once, and keep what is known when they fail', async () => {
  vi.useFakeTimers()
  const latest = vi.fn(async (): Promise<UpdateManifest> => ({ version: '2.0.0', downloads: {}, files: {} }))
  const client = { latest, download: async () => {}, install: () => {} }
  const updater = new AppUpdater({
    logger, currentVersion: '1.9.3', blocker: 'linux_format', installable: false, client, shutdown: async () => true, relaunch: () => {},
  })
  updater.start()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(updater.state).toMatchObject({ phase: 'available', notice: true, installable: false, reason: 'linux_format' })
  const putOff = await updater.run('dismiss')
  await vi.advanceTimersByTimeAsync(4 * 3_600_000)
  expect(updater.state).toEqual({ ...putOff, notice: false })
  latest.mockRejectedValue(new Error('offline'))
  await vi.advanceTimersByTimeAsync(4 * 3_600_000)
  expect(latest).toHaveBeenCalledTimes(3)
  expect(updater.state).toEqual(putOff)
  expect(await updater.run('download'), 'a build that cannot replace itself').toEqual(putOff)
  expect(await updater.run('check')).toMatchObject({ phase: 'error', error: 'network' })
  updater.dispose()
  expect(vi.getTimerCount()).toBe(0)
})

test('a build tells why it cannot replace itself', async () => {
  const build = { packaged: true, platform: 'linux', executable: '/none/veskbot', image: undefined } as const
  expect(await updateBlocker({ ...build, packaged: false })).toBe('dev')
  expect(await updateBlocker({ ...build, image: '/home/ann/veskbot' })).toBeUndefined()
  expect(await updateBlocker(build)).toBe('linux_format')
  for (const executable of ['/usr/lib/veskbot', '/Volumes/Vesk/Vesk.app/run', '/private/AppTranslocation/1/Vesk.app/run']) {
    expect(await updateBlocker({ ...build, platform: 'darwin', executable }), executable).toBe('mac_location')
  }
})
