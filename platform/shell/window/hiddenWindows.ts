import type { WindowOptions } from '../api.ts'
import { Chromium } from '../chromium/chromium.ts'
import { Surroundings } from '../desktop/surroundings.ts'
import { Theme } from '../desktop/theme.ts'
import { Window } from './window.ts'

/** For so long after the last window its Chromium waits for another: mostly one job follows the other. */
const IDLE_MS = 15_000

/** Windows that nobody sees, in a Chromium of their own that is never shown. */
export class HiddenWindows {
  readonly #chromium: Chromium
  readonly #origin: string
  /** Their own, as no system's appearance reaches them. */
  readonly #surroundings: Surroundings
  readonly #theme: Theme
  readonly #windows = new Set<Window>()
  #idle: NodeJS.Timeout | undefined

  constructor(origin: string, profile: () => string) {
    this.#chromium = new Chromium(() => ({ profile: profile(), headless: true, origin }))
    this.#origin = origin
    this.#surroundings = new Surroundings(profile)
    this.#theme = new Theme(this.#surroundings)
  }

  create(options: WindowOptions): Window {
    clearTimeout(this.#idle)
    const window = new Window(options, {
      chromium: this.#chromium,
      headless: true,
      origin: this.#origin,
      theme: this.#theme,
      surroundings: this.#surroundings,
      onDestroyed: (destroyed) => {
        this.#windows.delete(destroyed)
        if (this.#windows.size === 0) this.#idle = setTimeout(() => void this.#chromium.close(), IDLE_MS)
      },
    })
    this.#windows.add(window)
    return window
  }

  async dispose(): Promise<void> {
    for (const window of [...this.#windows]) window.destroy()
    clearTimeout(this.#idle)
    await this.#chromium.close()
  }
}
