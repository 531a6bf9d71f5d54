import type { Protocol } from 'devtools-protocol'

import { Emitter } from '../../base/event.ts'
import type { Bounds, WindowOptions } from '../api.ts'
import type { PageTarget } from '../chromium/chromiumRun.ts'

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
  #page: PageTarget | undefined
  #windowId: number | undefined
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
  async attach(page: PageTarget): Promise<void> {
    if (this.#headless) return
    this.#page = page
    const { windowId } = await page.browser.send('Browser.getWindowForTarget', { targetId: page.id })
    // The page may have gone since it answered.
    if (this.#page !== page) return
    this.#windowId = windowId
    this.#timer = setInterval(() => void this.look(), LOOK_MS)
    const { x: left, y: top, width, height } = this.#bounds
    if (this.#placed) this.#set({ left, top, width, height })
    // Hidden before it was there, or when the last page went, it stays so.
    if (this.#state === 'normal') await this.look()
    else this.#set({ windowState: this.#state })
  }

  detach(): void {
    clearInterval(this.#timer)
    this.#page = undefined
    this.#windowId = undefined
    this.#setFocused(false)
  }

  /** Learns what the person did to the window since the last look. */
  async look(): Promise<void> {
    const [page, windowId] = [this.#page, this.#windowId]
    if (!page || windowId === undefined) return
    const state = this.#state
    try {
      const { bounds } = await page.browser.send('Browser.getWindowBounds', { windowId })
      // An answer from before a change of ours would undo it.
      if (this.#page === page && this.#state === state) this.#update(bounds)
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
    this.#page?.session.tell('Page.bringToFront')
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
    this.#set({ windowState: state })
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
    const width = Math.max(this.#bounds.width, this.#min.width)
    const height = Math.max(this.#bounds.height, this.#min.height)
    if (width !== this.#bounds.width || height !== this.#bounds.height) this.#set({ width, height })
  }

  #set(bounds: Protocol.Browser.Bounds): void {
    if (this.#windowId === undefined) return
    this.#page?.browser.tell('Browser.setWindowBounds', { windowId: this.#windowId, bounds })
    // The desktop takes its time to do it.
    this.#timer?.refresh()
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
