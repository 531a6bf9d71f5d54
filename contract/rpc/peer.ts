/*
 * Joins both directions of a conversation on one port: `Calls` keeps the requests sent out,
 * `Requests` serves those that come in. `receive` sorts every message: with a `method` it is a
 * request or an event, otherwise an answer to a call. Emitted events take their number from the
 * event buffer, which `Requests` gets too. The end comes through `close`, whether the port closes
 * or the owner disposes the peer, and it runs only once.
 */
import { Calls, disposed, type CallOptions } from './calls.ts'
import { RpcError, RpcErrorCodes } from './errors.ts'
import { EventBuffer } from './eventBuffer.ts'
import { eventParamsSchema, requestIdSchema, requestSchema, type RequestId } from './frames.ts'
import type { RpcPort } from './port.ts'
import { Requests, type Handler, type ServingOptions } from './requests.ts'
import { check, isNameOf, type EventTable, type MethodTable, type Name } from './tables.ts'
import type { ParamsInput, Payload, PayloadInput, Result } from './tables.ts'

export interface PeerOptions<Methods extends MethodTable, Events extends EventTable> extends ServingOptions<Methods> {
  events: Events
  /** For calls whose method and caller name no time-out. */
  timeoutMs?: number
  /** The history behind "events.resume"; peers that share one number their events in one series. */
  eventBuffer?: EventBuffer<Events>
}

/** The methods that can be called with nothing but their name. */
type Bare<Methods extends MethodTable> = {
  /**
   * A method whose parameters may be undefined maps to its own name, any other to `never`, which
   * vanishes from the union. So only the former can be called with one argument.
   */
  [Method in Name<Methods>]: undefined extends ParamsInput<Methods, Method> ? Method : never
}[Name<Methods>]

export interface Peer<Methods extends MethodTable, Events extends EventTable> {
  call<Method extends Bare<Methods>>(method: Method): Promise<Result<Methods, Method>>
  call<Method extends Name<Methods>, Chunk = unknown>(
    method: Method,
    params: ParamsInput<Methods, Method>,
    options?: CallOptions<Chunk>,
  ): Promise<Result<Methods, Method>>
  /** Replaces an earlier handler of the method. */
  handle<Method extends Name<Methods>>(method: Method, handler: Handler<Methods, Method>): void
  emit<Event extends Name<Events>>(event: Event, payload: PayloadInput<Events, Event>): void
  on<Event extends Name<Events>>(event: Event, listener: EventListener<Events, Event>): () => void
  dispose(): void
}

export type EventListener<Events extends EventTable, Event extends Name<Events>> = (
  payload: Payload<Events, Event>,
  info: { seq: number },
) => void

const DEFAULT_TIMEOUT_MS = 30_000

/** One end of a two-way JSON-RPC 2.0 conversation, checked against the tables on both ways. */
export function createPeer<Methods extends MethodTable, Events extends EventTable>(
  port: RpcPort,
  options: PeerOptions<Methods, Events>,
): Peer<Methods, Events> {
  const { methods, events, timeoutMs = DEFAULT_TIMEOUT_MS, errorDataSchema, eventBuffer = new EventBuffer(events) } = options
  const calls = new Calls(port, methods, timeoutMs, errorDataSchema)
  const requests = new Requests(port, options, eventBuffer)
  const listeners: { [Event in Name<Events>]?: Set<EventListener<Events, Event>> } = {}
  let closed = false

  const refuse = (id: RequestId) => requests.fail(id, new RpcError(RpcErrorCodes.invalidRequest, 'Invalid request'))

  const receive = (message: unknown) => {
    if (closed) return
    if (typeof message !== 'object' || message === null || Array.isArray(message)) refuse(null)
    else if ('method' in message) receiveRequest(message)
    else {
      const id = idOf(message)
      // An unclaimed answer with a result or an error is dropped, as it may belong to a call that
      // has already ended. A refusal is itself such an error message, so refusing those too could
      // make two peers refuse each other without end.
      if (!calls.answer(id, message) && !('result' in message) && !('error' in message)) refuse(id)
    }
  }

  const receiveRequest = (message: object) => {
    const request = requestSchema.safeParse(message)
    if (!request.success) refuse(idOf(message))
    else if (request.data.id === undefined && isNameOf(events, request.data.method)) {
      receiveEvent(request.data.method, request.data.params)
    } else requests.serve(request.data)
  }

  const receiveEvent = <Event extends Name<Events>>(event: Event, params: unknown) => {
    const registered: Set<EventListener<Events, Event>> | undefined = listeners[event]
    if (!registered) return
    const numbered = eventParamsSchema.safeParse(params)
    const payload = numbered.success ? check<Events[Event]>(events[event], numbered.data.payload) : undefined
    if (!numbered.success || !payload?.success) return
    // The copy keeps listeners added during the round waiting for the next event, and the check
    // skips those that an earlier listener removed, or that `close` cleared.
    for (const listener of [...registered]) {
      if (!registered.has(listener)) continue
      try {
        listener(payload.data, { seq: numbered.data.seq })
      } catch {
        // One listener's fault must not keep the event from the others.
      }
    }
  }

  const close = () => {
    if (closed) return
    closed = true
    for (const unsubscribe of subscriptions) unsubscribe?.()
    requests.dispose()
    calls.dispose()
    for (const registered of Object.values(listeners)) registered?.clear()
  }

  const subscriptions = [
    port.onMessage(receive),
    port.onRequestCancel?.((id) => requests.cancel(id)),
    port.onRequestStream?.((frame) => calls.takeStream(frame)),
  ]
  const unsubscribeClose = port.onClose?.(close)
  // A port may call `close` while the listener is being registered. The loop in `close` has then
  // already run, so this last subscription has to be undone here.
  if (closed) unsubscribeClose?.()
  else subscriptions.push(unsubscribeClose)

  return {
    call: <Method extends Name<Methods>, Chunk>(method: Method, params?: unknown, callOptions?: CallOptions<Chunk>) =>
      calls.call(method, params, callOptions),
    handle(method, handler) {
      if (closed) throw disposed()
      requests.handle(method, handler)
    },
    emit(event, payload) {
      if (closed) throw disposed()
      // `append` checks the payload first and throws if it is refused, so nothing is posted then.
      port.post(eventBuffer.append(event, payload))
    },
    on(event, listener) {
      if (closed) return () => {}
      if (!Object.hasOwn(events, event)) throw new RpcError(RpcErrorCodes.methodNotFound, 'Event not found')
      const registered: Set<EventListener<Events, typeof event>> = (listeners[event] ??= new Set())
      registered.add(listener)
      // Makes the returned function work once: if the same listener is registered again later, a
      // repeated call of the old function does not remove it.
      let subscribed = true
      return () => {
        if (subscribed) registered.delete(listener)
        subscribed = false
      }
    },
    dispose() {
      if (closed) return
      // Runs first, so the port is disposed only after the peer has let go of its subscriptions.
      close()
      port.dispose?.()
    },
  }
}

/**
 * Gives null for an id that is missing or invalid, since a refusal must carry some id.
 */
function idOf(message: object): RequestId {
  const id = 'id' in message ? requestIdSchema.safeParse(message.id) : undefined
  return id?.success ? id.data : null
}
