/*
 * Stands between pages and the owner: a request is validated, waits in a list, moves to a map of
 * those in flight, and leaves it when its answer comes. Each gets a random route as its id on the
 * wire, so equal ids from different documents can't clash, and the answer is given the page's own
 * id back. Counts and bytes are tracked for both stages and must change together with the
 * collections. `pump` is the one place that sends, and it runs after whatever may have made room.
 */
import { randomUUID } from 'node:crypto'

import {
  GUI_RPC_CAPACITY,
  GUI_RPC_QUEUE_LIMIT,
  GuiRpcDispatchSchema,
  guiRpcReservation,
  GuiRpcRequestSchema,
  type GuiRpcRequest,
} from '#contract/desktop/businessPort.ts'
import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { MethodTable } from '#contract/rpc/tables.ts'

export interface RequestQueueOptions {
  methods: MethodTable
  /** The most that a frame on the owner's socket may hold: the budget of all waiting requests, and of all those on their way. */
  maxBytes: number
  /** Sends one request to the owner, or throws. */
  send: (request: GuiRpcRequest) => void
  /** Answers the page that had this document. */
  reply: (document: string, message: object) => void
  /** The transport broke; told once until `disconnected`. */
  failed: () => void
}

/** What a page asks of the brain on its way to the owner: checked, bounded, and with room kept for cancelling. */
export interface GuiRequestQueue {
  /** One message of a document's page. */
  receive(document: string, value: unknown): void
  /** One answer of the owner; true when it was awaited. */
  response(value: unknown): boolean
  /** The document has gone, and with it whoever wants its answers. */
  retire(document: string): void
  disconnected(): void
  dispose(): void
}

interface Waiting {
  route: string
  document: string
  /**
   * Still has the page's own id; the route replaces it only in what is sent.
   */
  request: GuiRpcRequest
  size: number
  /**
   * How many places, and multiples of RESERVED_BYTES, this request must leave free for more urgent
   * ones; 0 is the most urgent.
   */
  reservation: number
  deadline: number
  timer: NodeJS.Timeout
}

interface InFlight {
  /** Cleared when nobody wants the answer any more. */
  document: string | undefined
  id: GuiRpcRequest['id']
  size: number
}

const DEFAULT_DEADLINE_MS = 30_000
/**
 * The longest delay that setTimeout takes; Node would run a longer one after 1 ms.
 */
const LONGEST_DEADLINE_MS = 2 ** 31 - 1
const RESERVED_BYTES = 32_768

export function createGuiRequestQueue({ methods, maxBytes, send, reply, failed }: RequestQueueOptions): GuiRequestQueue {
  const waiting: Waiting[] = []
  const inFlight = new Map<string, InFlight>()
  let waitingBytes = 0
  let inFlightBytes = 0
  let broken = false

  // With a reservation of 2, a request may use 65,536 bytes less than one with 0.
  const budget = (reservation: number): number => maxBytes - reservation * RESERVED_BYTES

  const refuse = (document: string, id: GuiRpcRequest['id'], code: number, message: string): void =>
    reply(document, { jsonrpc: '2.0', id, error: { code, message } })

  function enqueue(document: string, request: GuiRpcRequest, deadline: number): void {
    const refused = (code: number, message: string): void => refuse(document, request.id, code, message)
    // Looks at own properties only, so that a name such as `toString` finds no method.
    const method = Object.hasOwn(methods, request.method) ? methods[request.method] : undefined
    if (!method) return refused(RpcErrorCodes.methodNotFound, 'Method not found')
    if (!method.params.safeParse(request.params).success) return refused(RpcErrorCodes.invalidParams, 'Schema validation failed')
    if (broken) return refused(RpcErrorCodes.closed, 'GUI transport closed')
    const route = randomUUID()
    // Measured with the route in place of the page's id, because that is what goes on the wire.
    const size = serializedSize({ ...request, id: route })
    if (size === undefined) return refused(RpcErrorCodes.invalidRequest, 'Invalid request')
    const reservation = guiRpcReservation(request.method)
    // The same reservation narrows both limits, so ordinary requests can't fill the places and
    // bytes left for urgent ones. It also means that an accepted request fits its budget once
    // nothing is in flight.
    if (waiting.length >= GUI_RPC_QUEUE_LIMIT - reservation || waitingBytes + size > budget(reservation)) {
      return refused(RpcErrorCodes.busy, 'GUI request queue full')
    }
    const left = deadline - Date.now()
    if (left <= 0 || left > LONGEST_DEADLINE_MS) return refused(RpcErrorCodes.timeout, 'RPC timed out')
    // Must come before the timer is set. A request that its page gave up in flight doesn't count,
    // so its id can be used again.
    if (isOpen(document, request.id)) return refused(RpcErrorCodes.invalidRequest, 'Duplicate RPC id')

    const entry: Waiting = { route, document, request, size, reservation, deadline, timer: setTimeout(expire, left) }
    function expire(): void {
      remove(entry)
      refused(RpcErrorCodes.timeout, 'RPC timed out')
      // The expired request may have been the oldest of its kind and too large to go, holding up
      // smaller ones behind it.
      pump()
    }
    waiting.push(entry)
    waitingBytes += size
    pump()
  }

  const isOpen = (document: string, id: GuiRpcRequest['id']): boolean =>
    waiting.some((entry) => entry.document === document && entry.request.id === id) ||
    [...inFlight.values()].some((entry) => entry.document === document && entry.id === id)

  function remove(entry: Waiting): void {
    waiting.splice(waiting.indexOf(entry), 1)
    waitingBytes -= entry.size
    clearTimeout(entry.timer)
  }

  /** The most urgent request that may take a free place, the oldest of its kind. */
  function next(): Waiting | undefined {
    const free = GUI_RPC_CAPACITY - inFlight.size
    // With two places free, reservations 0 and 1 are tried and 2 is not, since it needs a third.
    for (const reservation of [0, 1, 2]) {
      const entry = free > reservation ? waiting.find((candidate) => candidate.reservation === reservation) : undefined
      if (entry) return entry
    }
    return undefined
  }

  function pump(): void {
    while (!broken) {
      const entry = next()
      // Nothing overtakes a chosen request that doesn't fit in bytes; otherwise smaller ones could
      // keep a large one waiting until its deadline.
      if (!entry || inFlightBytes + entry.size > budget(entry.reservation)) return
      remove(entry)
      const { route, document, request, size } = entry
      // A busy event loop can run the timer late, so the deadline is checked again just before
      // sending.
      if (entry.deadline <= Date.now()) {
        refuse(document, request.id, RpcErrorCodes.timeout, 'RPC timed out')
        continue
      }
      // Entered before the send, so that a send that throws leaves this request among those that
      // `clear` refuses.
      inFlight.set(route, { document, id: request.id, size })
      inFlightBytes += size
      try {
        send({ ...request, id: route })
      } catch {
        // Set before `clear`, so that a request made from within a reply is refused rather than
        // queued.
        broken = true
        clear()
        failed()
      }
    }
  }

  /** Gives up a document's requests, or just one of them. The owner isn't told: its answer finds nobody. */
  function cancel(document: string, id?: GuiRpcRequest['id']): void {
    const matches = (owner: string | undefined, entryId: GuiRpcRequest['id']): boolean =>
      owner === document && (id === undefined || entryId === id)
    for (const entry of waiting.filter((candidate) => matches(candidate.document, candidate.request.id)).reverse()) {
      remove(entry)
      refuse(document, entry.request.id, RpcErrorCodes.closed, 'GUI request cancelled')
    }
    // The entry stays and goes on using its place and bytes, as the owner may still be working on
    // it.
    for (const entry of inFlight.values()) if (matches(entry.document, entry.id)) entry.document = undefined
    pump()
  }

  function clear(): void {
    // Collected first and answered last, so that the replies run when lists and counters are
    // already empty.
    const abandoned = [
      ...waiting.map(({ document, request }) => ({ document, id: request.id })),
      ...inFlight.values(),
    ]
    for (const entry of [...waiting]) remove(entry)
    inFlight.clear()
    inFlightBytes = 0
    for (const { document, id } of abandoned) {
      if (document !== undefined) refuse(document, id, RpcErrorCodes.closed, 'GUI transport closed')
    }
  }

  return {
    receive(document, value) {
      const dispatch = GuiRpcDispatchSchema.safeParse(value).data
      if (dispatch?.kind === 'cancel') return cancel(document, dispatch.id)
      if (dispatch?.kind === 'dispose') return cancel(document)
      // Either a wrapped request with its own deadline or a bare one with the default; a value
      // that is neither is dropped without a reply.
      const request = dispatch?.message ?? GuiRpcRequestSchema.safeParse(value).data
      if (request) enqueue(document, request, dispatch?.deadline ?? Date.now() + DEFAULT_DEADLINE_MS)
    },
    response(value) {
      if (typeof value !== 'object' || !value || !('id' in value) || typeof value.id !== 'string') return false
      const entry = inFlight.get(value.id)
      if (!entry) return false
      // Removed before the reply, so a second answer to the same route returns false.
      inFlight.delete(value.id)
      inFlightBytes -= entry.size
      if (entry.document !== undefined) reply(entry.document, { ...value, id: entry.id })
      pump()
      return true
    },
    retire: (document) => cancel(document),
    disconnected() {
      // Late answers from the lost connection find no route afterwards, and the next request may
      // be sent again.
      clear()
      broken = false
    },
    dispose() {
      // Shares the flag of a broken transport, so later requests are refused as closed, but
      // `failed` isn't called.
      broken = true
      clear()
    },
  }
}

function serializedSize(value: object): number | undefined {
  try {
    return Buffer.byteLength(JSON.stringify(value))
  } catch {
    // JSON.stringify throws on a cycle or a bigint; the request is then refused as invalid.
    return undefined
  }
}
