import type { Logger } from '../../log/logger.ts'
import type { LoginItemStore } from './loginItemStore.ts'

/** Makes the system's login item follow the setting, and the setting follow what the system really holds. */
export class LoginItem {
  readonly #store: LoginItemStore
  readonly #logger: Logger
  readonly #publish: (openAtLogin: boolean) => void
  #queue: Promise<void> = Promise.resolve()
  /** Requests made, and the last one that settled. */
  #revision = 0
  #completed = 0
  #actual: boolean | undefined

  constructor(store: LoginItemStore, logger: Logger, publish: (openAtLogin: boolean) => void) {
    this.#store = store
    this.#logger = logger
    this.#publish = publish
  }

  request(openAtLogin: boolean): Promise<void> {
    const revision = ++this.#revision
    const work = this.#queue.then(() => this.#synchronize(openAtLogin, revision))
    this.#queue = work.catch(() => {})
    return work
  }

  /** Tells a brain that is new what holds, unless a request will do so. */
  apply(): void {
    if (this.#actual !== undefined && this.#completed === this.#revision) this.#publish(this.#actual)
  }

  settled(): Promise<void> {
    return this.#queue
  }

  async #synchronize(openAtLogin: boolean, revision: number): Promise<void> {
    try {
      if (await this.#store.get() !== openAtLogin) await this.#store.set(openAtLogin)
    } catch {
      this.#logger.warn('login item setup unavailable')
    }
    let actual: boolean
    try {
      actual = await this.#store.get()
    } catch {
      this.#logger.warn('login item state unavailable')
      throw unavailable()
    }
    this.#completed = revision
    this.#actual = actual
    if (revision === this.#revision) this.#publish(actual)
    if (actual !== openAtLogin) throw unavailable()
  }
}

const unavailable = (): Error => new Error('Login item unavailable')
