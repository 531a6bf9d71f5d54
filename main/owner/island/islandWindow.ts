/*
 * Keeps at most one live overlay page in step with the view it is given. `show` stores the view
 * and starts the creation if need be, `send` passes view and theme to the page, and the page
 * answers with the size it needs, upon which the overlay becomes visible. Hiding keeps the page
 * loaded for a while, so that the next `show` can reuse it.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { IslandActionSchema, type IslandView, LIVE_ISLAND_ACTION, LIVE_ISLAND_READY, LIVE_ISLAND_STATE } from '#contract/desktop/island.ts'
import type { Shell, ShellOverlay } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'
import type { IslandWindow } from './liveIsland.ts'

export interface IslandWindowOptions {
  shell: Pick<Shell, 'createOverlay' | 'theme'>
  /** The folder of the processes' code; bridges and pages lie beside it. */
  outputDir: string
  logger: Logger
  open: (key: string) => void
}

const SIZE = { width: 584, height: 200 }
const GAP = 6
const RADIUS = 22
/** Bots begin again soon after they have ended; a window that stays hidden only takes memory. */
const IDLE_MS = 60_000

/** The island's window: there from the first work until a while after the last. */
export function createIslandWindow({ shell, outputDir, logger, open }: IslandWindowOptions): IslandWindow {
  // Undefined while the island is hidden. The page then gets null, and its actions are ignored.
  let view: IslandView | undefined
  // Kept as a promise so that calls of `show` during the creation share one window. If the overlay
  // can't be created it resolves to undefined and stays here, which keeps `??=` from trying again
  // until `close` clears it.
  let opening: Promise<ShellOverlay | undefined> | undefined
  let overlay: ShellOverlay | undefined
  // The size the page asked for last; unknown until a new page has reported one.
  let size: { width: number; height: number } | undefined
  let idle: NodeJS.Timeout | undefined

  const log = (event: 'create' | 'failed', reason: string): void =>
    logger[event === 'failed' ? 'warn' : 'info']({ module: 'live-island', event, platform: process.platform, reason })
  const send = (): void => overlay?.window.send(LIVE_ISLAND_STATE, view ? { ...view, theme: shell.theme.dark ? 'dark' : 'light' } : null)
  const unfollow = shell.theme.onChange(send)

  async function create(title: string): Promise<ShellOverlay | undefined> {
    try {
      const created = await shell.createOverlay({
        ...SIZE,
        title,
        gap: GAP,
        radius: RADIUS,
        backgroundColor: '#141414',
        pages: join(outputDir, '..', 'renderer'),
        bridge: { page: '', privileged: readFileSync(join(outputDir, '..', 'bridges', 'island-privileged.js'), 'utf8'), argv: [] },
      })
      log('create', 'window_created')
      const { window } = created
      window.onPageGone(() => {
        log('failed', 'renderer_gone')
        window.destroy()
      })
      window.onClosed(() => {
        overlay = undefined
        opening = undefined
        size = undefined
      })
      window.on(LIVE_ISLAND_READY, send)
      window.on(LIVE_ISLAND_ACTION, (value) => {
        const action = IslandActionSchema.safeParse(value).data
        // A message may arrive after `hide`; without this check a late size would bring the
        // overlay back.
        if (!view || !action) return
        if (action.kind === 'open') return view.items.some(({ key }) => key === action.key) ? open(action.key) : undefined
        size = { width: action.width, height: action.height }
        created.show(size)
      })
      // Set before the page loads, because the page may report ready during the load and `send`
      // needs the overlay to answer. The catch below also tells by it which step failed.
      overlay = created
      await window.load('island/index.html')
      return created
    } catch {
      // Not tried again before everything has been hidden once: each attempt starts a browser.
      log('failed', overlay ? 'document_load_failed' : 'window_create_failed')
      overlay?.window.destroy()
      return undefined
    }
  }

  function close(): void {
    clearTimeout(idle)
    view = undefined
    const closing = opening
    opening = undefined
    void closing?.then((created) => created?.window.destroy())
  }

  return {
    show(title, next) {
      clearTimeout(idle)
      const wasHidden = !view
      view = next
      opening ??= create(title)
      send()
      // A page that was only hidden has a known size and appears at once. A new one has none yet
      // and appears when its first size arrives.
      if (wasHidden && size) overlay?.show(size)
    },
    hide() {
      // `hide` is called repeatedly while there is nothing to show. Without this return each call
      // would start another timer, and `show` could clear only the last of them.
      if (!view) return
      view = undefined
      overlay?.hide()
      send()
      idle = setTimeout(close, IDLE_MS)
    },
    destroy() {
      unfollow()
      close()
    },
  }
}
