import type { Events } from '#contract/events.ts'
import type { Name, PayloadInput } from '#contract/rpc/tables.ts'
import type { Store } from '#store/store.ts'

import type { RuntimeInput } from './process/runtime.types.ts'

type FromStart = 'host' | 'logger' | 'redactor' | 'dataDir' | 'dataDirDisplayPath' | 'resourcesDir' | 'version' | 'platform' | 'dev' | 'requestSource'

/** What every part of the brain can reach. */
export interface Brain extends Pick<RuntimeInput, FromStart> {
  readonly store: Store
  /** Aborts when the brain begins to stop. */
  readonly stopping: AbortSignal
  /** Tells every attached client. */
  emit<Event extends Name<Events>>(event: Event, payload: PayloadInput<Events, Event>): void
  /** Work that the brain's stop has to wait for, called once `stopping` has aborted. */
  onStop(finish: () => Promise<void>): void
}

/** A part of the brain that exists once: made when it is first asked for, so parts may use each other in any order. */
export function defineService<Service extends object>(create: (brain: Brain) => Service): (brain: Brain) => Service {
  const made = new WeakMap<Brain, Service>()
  return (brain) => {
    const existing = made.get(brain)
    if (existing) return existing
    const service = create(brain)
    made.set(brain, service)
    return service
  }
}
