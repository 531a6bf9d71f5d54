/*
 * Opens a window in a Chromium of its own and takes it over through an X11 connection as an
 * overlay. Showing stores a size and places the overlay at the top centre of the first work area,
 * and a change of the surroundings places it again while a size is stored. Window, connection and
 * Chromium end together, whichever of window and connection goes first.
 */
import { randomUUID } from 'node:crypto'

import type { OverlayOptions, ShellOverlay } from '../api.ts'
import { Chromium } from '../chromium/chromium.ts'
import type { RunOptions } from '../chromium/chromiumRun.ts'
import { X11Connection } from '../x11/connection.ts'
import { OverlayWindow, type Size } from '../x11/overlay.ts'
import { Window, type WindowHost } from './window.ts'

const TAKE_MS = 15_000

export interface OverlayHost extends Pick<WindowHost, 'theme' | 'surroundings' | 'origin'> {
  profile: string
  env: NodeJS.ProcessEnv
  onDestroyed: (window: Window) => void
}

/**
 * Only the X Window System lets a program have a window that no window manager looks after. It has a Chromium of its own,
 * whose windows are told from all others by their class.
 */
export async function createOverlay(
  { gap, radius, ...options }: OverlayOptions,
  { profile, env, onDestroyed, ...host }: OverlayHost,
): Promise<ShellOverlay & { window: Window }> {
  if (process.platform !== 'linux' || env['WAYLAND_DISPLAY'] || env['XDG_SESSION_TYPE'] === 'wayland') throw new Error('overlay_unsupported')
  const display = await X11Connection.open(env)
  const className = `overlay-${randomUUID()}`
  const switches = [`--class=${className}`, '--ozone-platform=x11']
  const chromium = new Chromium((): RunOptions => ({ profile, headless: false, origin: host.origin, switches }))
  // Starts before the window is made, because the Window constructor opens its page at once.
  const taken = OverlayWindow.take(display, className, options.width)
  const window = new Window({ ...options, x: 0, y: 0 }, {
    ...host,
    chromium,
    headless: false,
    onDestroyed(destroyed) {
      display.close()
      void chromium.close()
      onDestroyed(destroyed)
    },
  })
  const timer = setTimeout(() => display.close(), TAKE_MS)
  try {
    const overlay = await taken
    let shown: Size | undefined
    const place = (): void => {
      if (!shown) return
      const area = host.surroundings.facts.workAreas?.[0] ?? { x: 0, y: 0, width: 1280, height: 800 }
      // Leaves at least one row for the overlay: a gap of 10 in an area 5 high becomes 4.
      const space = Math.max(0, Math.min(gap, area.height - 1))
      const [width, height] = [Math.min(shown.width, area.width), Math.min(shown.height, area.height - space)]
      // The position comes from the full width in the options, not the shown one, so a new size
      // does not move the window sideways.
      overlay.move(area.x + Math.round((area.width - options.width) / 2), area.y + space)
      overlay.show({ width: Math.max(1, width), height: Math.max(1, height) }, options.width, radius)
    }
    const stopFollowing = host.surroundings.onChange(place)
    window.onClosed(stopFollowing)
    // Destroying closes this connection in turn; a second destroy returns at once, so the two
    // cannot loop.
    display.onClose(() => window.destroy())
    return {
      window,
      show(size) {
        shown = size
        place()
      },
      hide() {
        shown = undefined
        overlay.hide()
      },
    }
  } catch (error) {
    window.destroy()
    throw error
  } finally {
    clearTimeout(timer)
  }
}
