/*
 * Tests how a window ends and recovers: closed from outside, and after a crash of its page or of
 * Chromium. The tests share one shell and data folder, and join them over the DevTools connection.
 * As join takes the first page it finds, a test has to destroy its windows before the next one
 * starts.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

import { devToolsAddress } from '../testing/devToolsAddress.ts'
import { createTestShell, type TestShell } from '../testing/testWindow.ts'

let fixture: TestShell

beforeAll(() => {
  // Set before any window exists, as Chromium starts with the first one.
  vi.stubEnv('VESKBOT_DEVTOOLS', '1')
  fixture = createTestShell()
})

afterAll(async () => {
  await fixture.dispose()
  vi.unstubAllEnvs()
})

/** Joins the window from outside, where a person or the system would act on it. */
async function join(): Promise<{ runner: Browser; page: Page }> {
  const runner = await chromium.connectOverCDP(await devToolsAddress(fixture.folder))
  const [page] = runner.contexts().flatMap((context) => context.pages())
  if (!page) throw new Error('There is no window')
  return { runner, page }
}

test('a window that the person closes asks first, and one that is closed for good keeps what its page stored', async () => {
  // Reports the stored value before overwriting it, so the first load says "nothing" and a later
  // one "something" if storage was kept.
  const html = `<script>say(localStorage.kept ?? 'nothing'); localStorage.kept = 'something'</script>`
  const bridge = { privileged: `shellBridge.expose('say', (text) => shellBridge.send('said', text))` }
  const open = async () => {
    const window = fixture.openWindow(html, bridge)
    const said = new Promise((resolve) => { window.on('said', resolve) })
    await window.load('index.html')
    window.show()
    return { window, said: await said }
  }
  const { window, said } = await open()
  expect(said).toBe('nothing')
  // Decides what the close handler does: the first request is cancelled and hides the window, the
  // second goes through.
  let keep = true
  const closed = new Promise<void>((resolve) => { window.onClosed(resolve) })
  const asked = new Promise<void>((resolve) => {
    window.onClose((request) => {
      if (!keep) return
      request.cancel()
      window.hide()
      resolve()
    })
  })
  const { runner, page } = await join()
  const session = await page.context().newCDPSession(page)
  // Leaves the page with a history of its own, ending back at #part. Going back happens later than
  // the call, so the address is waited for.
  await page.evaluate(`location.hash = 'part'; history.pushState({}, '', '#other'); history.back()`)
  await page.waitForURL('**/*#part')
  await session.send('Page.close')
  await asked
  // After the refusal the window is hidden but alive, and its page still answers.
  expect([window.visible, window.destroyed]).toEqual([false, false])
  expect(await page.evaluate('localStorage.kept')).toBe('something')

  keep = false
  // The page may go before it can answer, so the command is not awaited.
  session.send('Page.close').catch(() => {})
  await closed
  await runner.close()
  // The last window to go also closes Chromium, so the value has to come from the profile on disk.
  const again = await open()
  expect(again.said).toBe('something')
  again.window.destroy()
}, 60_000)

test('a page that crashed comes back when it is reloaded, alone or with the whole of Chromium', async () => {
  const window = fixture.openWindow('<p>Hello', { privileged: `shellBridge.send('here')` })
  let loads = 0
  window.on('here', () => (loads += 1))
  await window.load('index.html')
  expect(loads).toBe(1)

  for (const command of ['Page.crash', 'Browser.crash'] as const) {
    const gone = new Promise((resolve) => { window.onPageGone(resolve) })
    const { runner, page } = await join()
    // Browser.crash needs a session with the browser itself, Page.crash one with the page.
    const session = command === 'Browser.crash' ? runner.newBrowserCDPSession() : page.context().newCDPSession(page)
    void session.then((one) => one.send(command)).catch(() => {})
    expect(await gone).toBe('crashed')
    await runner.close()
    const before = loads
    window.reload()
    // Polls, since reloading may first have to start Chromium again.
    await expect.poll(() => loads, { timeout: 20_000 }).toBe(before + 1)
  }
}, 60_000)
