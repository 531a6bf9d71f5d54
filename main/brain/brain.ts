import type { Events } from '#contract/events.ts'
import type { Name, PayloadInput } from '#contract/rpc/tables.ts'
import type { Store } from '#store/store.ts'

import type { Activity } from './activity.ts'
import type { BrainExtension } from './extensions/extension.ts'
import type { RuntimeInput } from './process/runtime.types.ts'
import type { Tools } from './tools/tool.ts'

type FromStart = 'host' | 'logger' | 'redactor' | 'dataDir' | 'dataDirDisplayPath' | 'resourcesDir' | 'version' | 'platform' | 'dev' | 'requestSource'

/** What every part of the brain can reach. */
export interface Brain extends Pick<RuntimeInput, FromStart> {
  readonly store: Store
  /** All that Bots can be offered. */
  readonly tools: Tools
  /** By name; what takes part in every run. */
  readonly extensions: Readonly<Record<string, BrainExtension>>
  readonly activity: Activity
  /** Aborts when the brain begins to stop. */
  readonly stopping: AbortSignal
  /** Tells every attached client. */
  emit<Event extends Name<Events>>(event: Event, payload: PayloadInput<Events, Event>): void
  /**
   * Work that the brain's stop has to wait for, called once `stopping` has aborted. What was added last ends first, so a
   * service can still use those that it was built on.
   */
  onStop(finish: () => Promise<void>): void
}

export interface Service<Made extends object = object> {
  (brain: Brain): Made
  /** Made before anybody is served; all others are started once the brain is ready, unless somebody asks for them first. */
  readonly isFirst: boolean
}

/** A part of the brain that exists once: made when it is first asked for, so parts may use each other in any order. */
export function defineService<Made extends object>(create: (brain: Brain) => Made, { isFirst = false } = {}): Service<Made> {
  const made = new WeakMap<Brain, Made>()
  const service = (brain: Brain): Made => {
    const existing = made.get(brain)
    if (existing) return existing
    const service = create(brain)
    made.set(brain, service)
    return service
  }
  return Object.assign(service, { isFirst })
}
