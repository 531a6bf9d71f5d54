import { join } from 'node:path'

import { chromium } from 'playwright-core'

import { findChromium } from '#platform/shell/chromium/find.ts'
import { launchChromium } from '#platform/shell/chromium/launch.ts'
import { devToolsAddress } from '#platform/shell/testing/devToolsAddress.ts'

import { attachClient } from '../test/client.ts'
import { createDataFolder, startOwner, startProgram } from '../test/owner.ts'
import { sideBySide, timed, type Ratio } from './ratio.ts'

/** How long a start takes, against an empty window of the same Chromium. */
export async function measure(): Promise<Ratio[]> {
  await using program = await createDataFolder()
  await using owner = await createDataFolder()
  await using bare = await createDataFolder()
  const firstFrame = await sideBySide(7, () => ourFirstFrame(program.path), () => bareFirstFrame(bare.path))
  const ready = await sideBySide(7, () => brainReady(owner.path), () => bareFirstFrame(bare.path))
  return [
    { name: 'Start to the first painted frame / an empty Chromium window', ...firstFrame, aim: 1.3 },
    { name: 'Start to a ready brain / an empty Chromium window', ...ready },
  ]
}

async function ourFirstFrame(folder: string): Promise<number> {
  const start = Date.now()
  await using program = startProgram(folder, [], { VESKBOT_DEVTOOLS: '1' })
  const painted = await firstPaint(join(folder, 'gui-instance'), '**/index.html')
  process.kill(program.pid, 'SIGTERM')
  await program.ended
  return painted - start
}

/** With the very switches that our own window has, so that none of them makes us look faster than we are. */
async function bareFirstFrame(folder: string): Promise<number> {
  const executable = findChromium() ?? 'chromium'
  const page = 'data:text/html,<p>Hello'
  const start = Date.now()
  const browser = await launchChromium({ executable, profile: join(folder, 'chromium'), headless: true, page, openPort: true, switches: [] })
  const painted = await firstPaint(folder, page)
  await browser.ended
  return painted - start
}

/** When the page at that address painted first, by the wall clock; closes the browser's side of the window. */
async function firstPaint(folder: string, address: string): Promise<number> {
  const browser = await chromium.connectOverCDP(await devToolsAddress(folder, AbortSignal.timeout(30_000)))
  const [context] = browser.contexts()
  const page = context?.pages()[0] ?? (await context?.waitForEvent('page'))
  if (!page) throw new Error('The window has no page')
  // What stands in a window before its page is no frame of ours.
  await page.waitForURL(address, { waitUntil: 'commit' })
  const painted = await page.evaluate<number>(`new Promise((resolve) => {
    const observer = new PerformanceObserver((list) => resolve(performance.timeOrigin + list.getEntries()[0].startTime))
    observer.observe({ type: 'paint', buffered: true })
  })`)
  const session = await browser.newBrowserCDPSession()
  await session.send('Browser.close').catch(() => {})
  return painted
}

async function brainReady(folder: string): Promise<number> {
  await using owner = startOwner(folder)
  const time = await timed(async () => {
    using _client = await attachClient(folder)
  })
  process.kill(owner.pid, 'SIGTERM')
  await owner.ended
  return time
}
