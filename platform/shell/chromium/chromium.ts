import { ChromiumRun, type PageOptions, type PageTarget, type RunOptions } from './chromiumRun.ts'

/** One Chromium for all windows of a process. It starts with the first of them and again when it has gone. */
export class Chromium {
  readonly #options: () => RunOptions
  #run: Promise<ChromiumRun> | undefined
  #closing: Promise<void> | undefined

  constructor(options: () => RunOptions) {
    this.#options = options
  }

  async open(page: PageOptions): Promise<PageTarget> {
    if (this.#run) return (await this.#run).open(page)
    const starting = ChromiumRun.start(this.#options(), page)
    this.#run = starting
    const forget = (): void => {
      if (this.#run === starting) this.#run = undefined
    }
    try {
      const run = await starting
      void run.ended.then(forget)
      return await run.firstPage
    } catch (error) {
      forget()
      throw error
    }
  }

  /** Ends Chromium in order, so that it writes what it keeps. A window that is opened meanwhile gets a new one. */
  async close(): Promise<void> {
    const run = this.#run
    this.#run = undefined
    if (run) this.#closing = run.then((running) => running.close(), () => {})
    await this.#closing
  }
}
