import { envelopeSchema } from './rpc/envelope.ts'
import { joinTables, type EventTable } from './rpc/tables.ts'
import { capabilityEvents, coreEvents } from './tables.generated.ts'

/** All events, gathered from their areas; every boundary checks against these. */
export const Events = joinTables(coreEvents, capabilityEvents) satisfies EventTable
export type Events = typeof Events

export const EventEnvelopeSchema = envelopeSchema(Events)
