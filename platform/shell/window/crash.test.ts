/*
 * Crashes first the page and then the whole browser from outside, and expects each time that the
 * window reports it and that a reload runs the page's bridge script once more.
 */
import { chromium } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { devToolsAddress } from '../testing/devToolsAddress.ts'
import { createTestShell } from '../testing/testWindow.ts'

test('a page that crashed comes back when it is reloaded, alone or with the whole of Chromium', async () => {
  vi.stubEnv('VESKBOT_DEVTOOLS', '1')
  const fixture = createTestShell()
  try {
    const window = fixture.openWindow('<p>Hello', { privileged: `shellBridge.send('here')` })
    let loads = 0
    window.on('here', () => (loads += 1))
    await window.load('index.html')
    expect(loads).toBe(1)

    for (const command of ['Page.crash', 'Browser.crash'] as const) {
      const gone = new Promise((resolve) => { window.onPageGone(resolve) })
      // Joined anew each round, as the connection does not outlast a crashed browser.
      const runner = await chromium.connectOverCDP(await devToolsAddress(fixture.folder))
      const [page] = runner.contexts().flatMap((context) => context.pages())
      const session = command === 'Browser.crash' ? runner.newBrowserCDPSession() : page!.context().newCDPSession(page!)
      // Not awaited, and errors are dropped: what crashes may never answer the command.
      void session.then((one) => one.send(command)).catch(() => {})
      expect(await gone).toBe('crashed')
      await runner.close()
      const before = loads
      window.reload()
      await expect.poll(() => loads, { timeout: 20_000 }).toBe(before + 1)
    }
  } finally {
    await fixture.dispose()
    vi.unstubAllEnvs()
  }
}, 60_000)
