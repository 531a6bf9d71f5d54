import type { ShellWindow } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'
import type { Foreground } from './foreground.ts'
import type { OwnerLink } from './ownerLink.ts'

/** Tells the owner when the person has the window before them, also after a lost connection. */
export class FocusReporter {
  readonly #link: OwnerLink
  readonly #foreground: Foreground
  readonly #logger: Logger
  /** When the window came to the front, until the owner knows. */
  #pending: string | undefined

  constructor(link: OwnerLink, foreground: Foreground, logger: Logger) {
    this.#link = link
    this.#foreground = foreground
    this.#logger = logger
  }

  /** Reports now and from now on, but nothing of the exit; gives how to stop. */
  watch(window: ShellWindow, isQuitting: () => boolean): () => void {
    const focused = (): void => {
      if (isQuitting() || !this.#foreground.isFocused()) return
      this.#pending = new Date().toISOString()
      this.#deliver().catch(() => this.#logger.warn('GUI focus delivery unavailable'))
    }
    const backgrounded = (): void => {
      if (isQuitting()) return
      this.#pending = undefined
      this.#link.control({ type: 'blur' }).catch(() => this.#logger.warn('GUI blur delivery unavailable'))
    }
    focused()
    const stops = [
      ...[window.onFocus, window.onShow, window.onRestore].map((event) => event(focused)),
      ...[window.onBlur, window.onHide, window.onMinimize].map((event) => event(backgrounded)),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** A new connection knows nothing yet. */
  async reattached(signal: AbortSignal): Promise<void> {
    if (this.#foreground.isFocused()) this.#pending ??= new Date().toISOString()
    await this.#deliver(signal)
  }

  async #deliver(signal?: AbortSignal): Promise<void> {
    const at = this.#pending
    if (at === undefined) return
    await this.#link.control({ type: 'focus', at }, signal)
    if (this.#pending === at) this.#pending = undefined
  }
}
