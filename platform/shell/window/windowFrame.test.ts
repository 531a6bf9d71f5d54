/*
 * Drives a WindowFrame against a fake desktop under fake timers, so that the gap between asking
 * for a window change and seeing it happen can be stepped through exactly. The fake send answers
 * questions about the window at once but applies new bounds 100 ms later. The tests call hide or
 * detach while an answer is still awaited, then let time pass and compare what the frame believes
 * with the state of the desktop.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { Session } from '../chromium/devTools.ts'
import { WindowFrame } from './windowFrame.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const options = { title: '', width: 800, height: 600, backgroundColor: '', bridge: { page: '', privileged: '', argv: [] }, pages: '' }

/** A desktop with one window, which does what it is told a little later. */
function createDesktop() {
  const bounds = { left: 5, top: 5, width: 800, height: 600, windowState: 'normal' }
  const send = vi.fn(async (method: string, params: unknown) => {
    if (method === 'Browser.getWindowForTarget') return { windowId: 1 }
    // A copy, so that an answer already given keeps the old state when the window changes
    // afterwards.
    if (method === 'Browser.getWindowBounds') return { bounds: { ...bounds } }
    if (typeof params === 'object' && params && 'bounds' in params) setTimeout(() => Object.assign(bounds, params.bounds), 100)
    return {}
  })
  const session = new Session(send)
  const page = { id: 'page', session, browser: session, content: { html: '' }, address: undefined, prepared: Promise.resolve(), onGone() {} }
  return { bounds, send, page }
}

test('a window hidden while a page is attached or looked at stays hidden, until the person takes it back', async () => {
  const { bounds, page } = createDesktop()
  const frame = new WindowFrame(options, false)
  frame.show()
  const attached = frame.attach(page)
  frame.hide()
  await attached
  await vi.advanceTimersByTimeAsync(5_000)
  expect([frame.visible, bounds.windowState]).toEqual([false, 'minimized'])

  frame.show()
  // The window is polled every 1,000 ms, so the next look is 50 ms away. The desktop needs 100 ms
  // to minimize, so that look would still find the window normal and show it again, unless hiding
  // restarts the interval.
  await vi.advanceTimersByTimeAsync(950)
  const looked = frame.look()
  frame.hide()
  await looked
  await vi.advanceTimersByTimeAsync(5_000)
  expect([frame.visible, bounds.windowState]).toEqual([false, 'minimized'])

  // Set directly on the desktop and not through the frame, as when the person clicks the task bar.
  bounds.windowState = 'normal'
  await vi.advanceTimersByTimeAsync(1_000)
  expect(frame.visible).toBe(true)
})

test('a page that goes while its window is looked for leaves nothing running', async () => {
  const { page } = createDesktop()
  const frame = new WindowFrame(options, false)
  const attached = frame.attach(page)
  // Runs while attach still awaits the window's id, so attach must notice the change before it
  // starts its interval.
  frame.detach()
  await attached
  expect(vi.getTimerCount()).toBe(0)
})
