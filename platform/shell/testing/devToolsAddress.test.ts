/*
 * Joins a headless test window through playwright-core, clicks its button and expects the text to
 * arrive over the bridge in the process that opened the window.
 */
import { chromium } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { devToolsAddress } from './devToolsAddress.ts'
import { createTestShell } from './testWindow.ts'

test('a test runner joins the real window, which goes on talking to its process', async () => {
  vi.stubEnv('VESKBOT_DEVTOOLS', '1')
  const fixture = createTestShell()
  try {
    const window = fixture.openWindow('<button onclick="say(this.textContent)">Press</button>', {
      privileged: `shellBridge.expose('say', (text) => shellBridge.send('said', text))`,
    })
    // Listens before the page is loaded and clicked, so that the message cannot come too early.
    const said = new Promise((resolve) => {
      window.on('said', resolve)
    })
    await window.load('index.html')
    const runner = await chromium.connectOverCDP(await devToolsAddress(fixture.folder))
    const page = runner.contexts()[0]?.pages().find((one) => one.url().endsWith('/index.html'))
    await page?.getByRole('button', { name: 'Press' }).click()
    expect(await said).toBe('Press')
    await runner.close()
  } finally {
    // Runs after a failed expectation too, so neither Chromium nor the temporary folder stays
    // behind.
    await fixture.dispose()
    vi.unstubAllEnvs()
  }
}, 60_000)
