/*
 * Checks how a saved window place is fitted to the displays, and how the state file is written,
 * read back and replaced by defaults. The file tests work in a fresh temporary folder each.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { desktopState, restoreBounds } from './desktopState.ts'

const display = { x: 0, y: 0, width: 1920, height: 1080 }
const size = { width: 1280, height: 800 }

// At least 81 px of width must reach into the display: -1199 + 1280 = 81 passes, 80 does not. The
// top edge may not lie above the display, and must be less than 1080 - 80 = 1000.
test.each([
  [-1199, 0, true],
  [-1200, 0, false],
  [1839, 0, true],
  [1840, 0, false],
  [0, -1, false],
  [0, 999, true],
  [0, 1000, false],
])('a window at %d, %d is seen: %s', (x, y, seen) => {
  expect(restoreBounds({ ...size, x, y }, [display])).toEqual(seen ? { ...size, x, y } : size)
})

// `Math.round` takes -10.5 up to -10, not away from zero to -11.
test('fractions round half up', () => {
  expect(restoreBounds({ width: 1280.5, height: 800, x: -10.5, y: 3.2 }, [display])).toEqual({ width: 1281, height: 800, x: -10, y: 3 })
})

test('a size that no display has room for is cut to what they show together', () => {
  const beside = { ...display, x: 1920 }
  expect(restoreBounds({ width: 1e9, height: 1e9, x: 0, y: 0 }, [display, beside])).toEqual({ width: 3840, height: 1080, x: 0, y: 0 })
})

let folder = ''
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'desktop-'))))
afterEach(() => rmSync(folder, { recursive: true }))

const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }

test('what is saved is read again, without filling in what is not known yet', () => {
  const first = desktopState(folder, [display], logger)
  expect(first.state).toEqual({ bounds: size, closeToTrayHintShown: false, openAtLogin: undefined })
  first.state.bounds = { x: 10, y: 20, width: 1000, height: 700 }
  first.state.closeToTrayHintShown = true
  first.save()
  // `JSON.stringify` leaves out undefined values, so an unknown preference stays unknown after a
  // restart instead of turning into false.
  expect(JSON.parse(readFileSync(join(folder, 'desktop-state.json'), 'utf8'))).not.toHaveProperty('openAtLogin')
  expect(desktopState(folder, [display], logger).state).toEqual(first.state)
  expect(logger.warn).not.toHaveBeenCalled()
})

// The second text is valid JSON, but its width is one below the minimum of 960. The whole record
// is then discarded, so even its valid `closeToTrayHintShown` of true comes back as false.
test.each(['{', '{"bounds":{"width":959,"height":800},"closeToTrayHintShown":true}'])('%s gives the defaults as a whole', (content) => {
  writeFileSync(join(folder, 'desktop-state.json'), content)
  expect(desktopState(folder, [display], logger).state).toMatchObject({ bounds: size, closeToTrayHintShown: false })
})
