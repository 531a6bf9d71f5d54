import type { Protocol } from 'devtools-protocol'

import { Emitter } from '../../base/event.ts'
import type { Bounds, WindowOptions } from '../api.ts'
import type { PageTarget } from '../chromium/chromiumRun.ts'
import type { Session } from '../chromium/devTools.ts'

type State = NonNullable<Protocol.Browser.Bounds['windowState']>

/** Moving a window has no event, so its place is asked for this often. */
const LOOK_MS = 1_000

/** Where a window is and how it stands. Without a display all of it is only kept here. */
export class WindowFrame {
  readonly #min: Pick<Bounds, 'width' | 'height'>
  readonly #headless: boolean
  readonly #changes = {
    move: new Emitter<void>(),
    resize: new Emitter<void>(),
    show: new Emitter<void>(),
    hide: new Emitter<void>(),
    minimize: new Emitter<void>(),
    restore: new Emitter<void>(),
    focus: new Emitter<void>(),
    blur: new Emitter<void>(),
  }
  readonly onMove = this.#changes.move.event
  readonly onResize = this.#changes.resize.event
  readonly onShow = this.#changes.show.event
  readonly onHide = this.#changes.hide.event
  readonly onMinimize = this.#changes.minimize.event
  readonly onRestore = this.#changes.restore.event
  readonly onFocus = this.#changes.focus.event
  readonly onBlur = this.#changes.blur.event
  #system: { browser: Session; page: Session; windowId: number } | undefined
  #timer: NodeJS.Timeout | undefined
  #bounds: Bounds
  /** Whether the place is chosen, not left to the system. */
  #placed: boolean
  #state: State = 'normal'
  #visible = false
  #focused = false
  #pageFocused = false

  constructor({ x, y, width, height, minWidth = 0, minHeight = 0 }: WindowOptions, headless: boolean) {
    this.#bounds = { x: x ?? 0, y: y ?? 0, width, height }
    this.#placed = x !== undefined && y !== undefined
    this.#min = { width: minWidth, height: minHeight }
    this.#headless = headless
  }

  get normalBounds(): Bounds {
    return this.#bounds
  }

  /** How the next system window is opened. */
  get placement(): Pick<Bounds, 'width' | 'height'> & Partial<Bounds> {
    const { width, height } = this.#bounds
    return this.#placed ? this.#bounds : { width, height }
  }

  get visible(): boolean {
    return this.#visible
  }

  get focused(): boolean {
    return this.#focused
  }

  get minimized(): boolean {
    return this.#visible && this.#state === 'minimized'
  }

  /** Takes over the system's window of a page. */
  async attach({ browser, session, id }: PageTarget): Promise<void> {
    if (this.#headless) return
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: id })
    this.#system = { browser, page: session, windowId }
    if (this.#placed) {
      const { x: left, y: top, width, height } = this.#bounds
      await browser.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } })
    }
    await this.look()
    this.#timer = setInterval(() => void this.look(), LOOK_MS)
  }

  detach(): void {
    clearInterval(this.#timer)
    this.#system = undefined
    this.#setFocused(false)
  }

  /** Learns what the person did to the window since the last look. */
  async look(): Promise<void> {
    const { browser, windowId } = this.#system ?? {}
    if (!browser || windowId === undefined) return
    try {
      const { bounds } = await browser.send('Browser.getWindowBounds', { windowId })
      if (this.#system) this.#update(bounds)
    } catch {
      // The window has just gone, which its page tells.
    }
  }

  show(): void {
    if (this.#state === 'minimized') this.#setState('normal')
    if (this.#visible) return
    this.#visible = true
    this.#changes.show.fire()
    this.#setFocused(this.#headless || this.#pageFocused)
  }

  /** There is no taking a window off the screen, so it goes to the task bar, from where it also comes back. */
  hide(): void {
    if (!this.#visible) return
    this.#setFocused(false)
    this.#visible = false
    this.#changes.hide.fire()
    this.#setState('minimized')
  }

  focus(): void {
    this.show()
    this.#system?.page.tell('Page.bringToFront')
    if (this.#headless) this.#setFocused(true)
  }

  restore(): void {
    if (this.#state !== 'normal') this.#setState('normal')
  }

  /** The page got or lost the keyboard, which counts while the window is shown. */
  pageFocus(focused: boolean): void {
    this.#pageFocused = focused
    if (this.#visible && !this.#headless) this.#setFocused(focused)
  }

  #setFocused(focused: boolean): void {
    if (this.#focused === focused) return
    this.#focused = focused
    this.#changes[focused ? 'focus' : 'blur'].fire()
  }

  #setState(state: State): void {
    const { browser, windowId } = this.#system ?? {}
    if (browser && windowId !== undefined) browser.tell('Browser.setWindowBounds', { windowId, bounds: { windowState: state } })
    this.#stateChanged(state)
  }

  #update({ left = 0, top = 0, width = 0, height = 0, windowState = 'normal' }: Protocol.Browser.Bounds): void {
    this.#stateChanged(windowState)
    if (windowState !== 'normal') return
    const last = this.#bounds
    this.#bounds = { x: left, y: top, width, height }
    this.#placed = true
    if (last.x !== left || last.y !== top) this.#changes.move.fire()
    if (last.width !== width || last.height !== height) this.#changes.resize.fire()
    else this.#keepMinimum()
  }

  /** Chromium knows no smallest size, so a window that was left smaller grows back. */
  #keepMinimum(): void {
    const { browser, windowId } = this.#system ?? {}
    const width = Math.max(this.#bounds.width, this.#min.width)
    const height = Math.max(this.#bounds.height, this.#min.height)
    if (!browser || windowId === undefined || (width === this.#bounds.width && height === this.#bounds.height)) return
    browser.tell('Browser.setWindowBounds', { windowId, bounds: { width, height } })
  }

  #stateChanged(state: State): void {
    const last = this.#state
    if (last === state) return
    this.#state = state
    if (!this.#visible) {
      // The person took the hidden window back from the task bar.
      if (last === 'minimized') this.show()
      return
    }
    if (state === 'minimized') this.#changes.minimize.fire()
    else if (last === 'minimized') this.#changes.restore.fire()
  }
}
