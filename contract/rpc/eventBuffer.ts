import { RpcError, RpcErrorCodes } from './errors.ts'
import { resumeParamsSchema, type EventMessage } from './frames.ts'
import { isNameOf, type EventTable, type Name, type PayloadInput } from './tables.ts'

const DEFAULT_CAPACITY = 1_000

/**
 * Numbers events and keeps the latest, so that a far side can catch up after a gap. Peers that share a buffer number
 * their events in one series. Nothing it holds is shared with its callers.
 */
export class EventBuffer<Events extends EventTable> {
  readonly #events: Events
  readonly #capacity: number
  readonly #history: EventMessage[] = []
  #sequence = 0

  constructor(events: Events, capacity = DEFAULT_CAPACITY) {
    if (!Number.isSafeInteger(capacity) || capacity < 1) {
      throw new RangeError('Event buffer capacity must be a positive safe integer')
    }
    this.#events = events
    this.#capacity = capacity
  }

  /** The number of the latest event, 0 before the first. */
  get sequence(): number {
    return this.#sequence
  }

  append<Event extends Name<Events>>(method: Event, payload: PayloadInput<Events, Event>): EventMessage {
    const checked = isNameOf(this.#events, method) ? this.#events[method]?.safeParse(payload) : undefined
    if (!checked?.success) throw new RpcError(RpcErrorCodes.invalidParams, 'Schema validation failed')
    if (this.#sequence === Number.MAX_SAFE_INTEGER) throw new RpcError(RpcErrorCodes.internal, 'Event sequence exhausted')
    const params = structuredClone({ seq: this.#sequence + 1, payload: checked.data })
    this.#sequence = params.seq
    this.#history.push({ jsonrpc: '2.0', method, params })
    if (this.#history.length > this.#capacity) this.#history.shift()
    return structuredClone({ jsonrpc: '2.0', method, params })
  }

  /** The events numbered after `afterSeq`, oldest first. */
  resume(afterSeq: number): EventMessage[] {
    if (!resumeParamsSchema.safeParse({ afterSeq }).success) {
      throw new RpcError(RpcErrorCodes.invalidParams, 'Schema validation failed')
    }
    const dropped = this.#sequence - this.#history.length
    if (afterSeq < dropped || afterSeq > this.#sequence) {
      throw new RpcError(RpcErrorCodes.resumeUnavailable, 'Event history unavailable; reload state')
    }
    return structuredClone(this.#history.slice(afterSeq - dropped))
  }
}
