import type { GuiCall } from '../host/host.ts'
import type { Logger } from '../log/logger.ts'

export interface UpdateProxyOptions {
  gui: GuiCall
  /** Whether a window is there to be told. */
  attached: () => boolean
  logger: Logger
}

/** Tells whichever window looks for updates which proxy they go through. */
export class UpdateProxy {
  readonly #options: UpdateProxyOptions
  /** Nothing until a brain has told it. */
  #url: string | null | undefined

  constructor(options: UpdateProxyOptions) {
    this.#options = options
  }

  set(url: string | null): void {
    this.#url = url
    this.tell()
  }

  /** For a window that has come since. */
  tell(): void {
    const { gui, attached, logger } = this.#options
    if (this.#url === undefined || !attached()) return
    gui('gui.updates.proxy', { url: this.#url }).catch(() => {
      // Who has gone meanwhile needs it no more.
      if (attached()) logger.warn({ module: 'updates', event: 'proxy_sync_unavailable' })
    })
  }
}
