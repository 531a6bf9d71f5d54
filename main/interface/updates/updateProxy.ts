import { Agent } from 'node:https'

import { untilAborted } from '#platform/base/wait.ts'

/** The way that updates take: only the chosen proxy gets the user name and the password in its address. */
export class UpdateProxy {
  readonly #system: () => Promise<string | null>
  /** Unknown until the brain has told it: an update must not go around the proxy. */
  #chosen: string | null | undefined
  #agent: Agent | undefined

  /** `system` finds the system's own proxy, for when the application has none. */
  constructor(system: () => Promise<string | null>) {
    this.#system = system
  }

  set(url: string | null): void {
    this.#chosen = url
  }

  /** Connections of their own for each use, so that none outlives a change of the proxy. */
  async connect(signal: AbortSignal): Promise<Agent> {
    if (this.#chosen === undefined) throw new Error('update_proxy_unavailable')
    const proxy = this.#chosen ?? (await untilAborted(this.#system(), signal))
    this.#agent?.destroy()
    this.#agent = new Agent({ keepAlive: true, ...(proxy && { proxyEnv: { HTTPS_PROXY: proxy } }) })
    return this.#agent
  }

  dispose(): void {
    this.#chosen = undefined
    this.#agent?.destroy()
  }
}
