import { envelopeSchema } from './rpc/envelope.ts'
import type { EventTable } from './rpc/tables.ts'
import { capabilityEvents, coreEvents } from './tables.generated.ts'

/** The events of the brain's core. */
export const KernelEvents = coreEvents satisfies EventTable

/** All events; every boundary checks against these. */
export const Events = { ...coreEvents, ...capabilityEvents } as const satisfies EventTable
export type Events = typeof Events

export const KernelEventEnvelopeSchema = envelopeSchema(KernelEvents)
export const EventEnvelopeSchema = envelopeSchema(Events)
