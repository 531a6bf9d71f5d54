import { setImmediate as nextTurn } from 'node:timers/promises'

import { logFault } from '../../log/fault.ts'
import type { Brain, Service } from '../brain.ts'

/** Starts and stops the parts of the brain, so that one that fails takes no other with it. */
export class Services {
  readonly #services: readonly [string, Service][]
  readonly #log: Pick<Brain, 'logger' | 'dev'>
  readonly #finishers: (() => Promise<void>)[] = []

  constructor(services: Readonly<Record<string, Service>>, log: Pick<Brain, 'logger' | 'dev'>) {
    this.#services = Object.entries(services)
    this.#log = log
  }

  startFirst(brain: Brain): void {
    for (const [name, service] of this.#services) if (service.isFirst) this.#start(name, service, brain)
  }

  /** Nobody waits for these, so whatever else there is to do comes between them. */
  async startOthers(brain: Brain): Promise<void> {
    for (const [name, service] of this.#services) {
      if (service.isFirst) continue
      await nextTurn()
      if (brain.stopping.aborted) return
      this.#start(name, service, brain)
    }
  }

  onStop(finish: () => Promise<void>): void {
    this.#finishers.push(finish)
  }

  /** Ends what was added last first, and never fails. */
  async stop(): Promise<void> {
    for (let finish = this.#finishers.pop(); finish; finish = this.#finishers.pop()) {
      try {
        await finish()
      } catch (error) {
        logFault(this.#log, { module: 'brain', event: 'service_stop_failed' }, error)
      }
    }
  }

  /** Whoever needs a service that failed asks for it again, and gets its failure. */
  #start(name: string, service: Service, brain: Brain): void {
    try {
      service(brain)
    } catch (error) {
      logFault(this.#log, { module: 'brain', event: 'service_start_failed', service: name }, error)
    }
  }
}
