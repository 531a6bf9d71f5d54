import * as z from 'zod'

import { eventParamsSchema } from './frames.ts'
import { isNameOf, type EventTable, type Name, type Payload } from './tables.ts'

/** Any event of a table, numbered. */
export type EventEnvelope<Events extends EventTable> = {
  [Event in Name<Events>]: { jsonrpc: '2.0'; method: Event; params: { seq: number; payload: Payload<Events, Event> } }
}[Name<Events>]

const frame = z.strictObject({ jsonrpc: z.literal('2.0'), method: z.string(), params: eventParamsSchema })

/** The envelopes of a table's events. Looking the payload's schema up costs less than a union of all events. */
export const envelopeSchema = <Events extends EventTable>(events: Events) =>
  z.custom<EventEnvelope<Events>>((value) => {
    const { data } = frame.safeParse(value)
    if (!data || !isNameOf(events, data.method)) return false
    return events[data.method]?.safeParse(data.params.payload).success === true
  })
