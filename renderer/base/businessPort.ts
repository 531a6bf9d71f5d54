/*
 * Wraps the page's MessagePort as an RpcPort that limits the open requests and times early calls
 * of some methods. postRequest records an id, and settle removes it once an answer, a cancellation
 * or a failed post comes. A scheduled port gets tagged objects for requests, cancellations and
 * disposal; a plain one gets the bare request and hears nothing of the other two.
 */
import { GUI_RPC_CAPACITY, GUI_RPC_QUEUE_LIMIT, type GuiRpcDispatch, guiRpcReservation } from '#contract/desktop/businessPort.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { RpcPort } from '#contract/rpc/port.ts'

/** What the first screen waits for: how long each of these took goes to the process's log. */
const measuredMethods = new Set([
  'settings.get', 'bots.list', 'groups.list', 'sidebar.list', 'topics.list', 'chat.history', 'inbox.list', 'inbox.counts',
])
const MAX_MEASURED = 128
const MEASURED_MS = 60_000

/** The page's end of its port to the brain. A scheduled port wants each request with its deadline, and to hear what is given up. */
export function businessPort(port: MessagePort, scheduled = false): RpcPort {
  const pending = new Set<unknown>()
  const timings = new Map<unknown, { method: string; at: number }>()
  const startedAt = performance.now()
  let measured = 0

  const dispatch = (message: GuiRpcDispatch): void => {
    if (scheduled) port.postMessage(message)
  }

  // A second call for the same id, such as an answer after a cancellation, finds no timing and
  // reports nothing.
  function settle(id: unknown, ok: boolean): void {
    pending.delete(id)
    const timing = timings.get(id)
    if (!timing) return
    timings.delete(id)
    window.veskbotStartup?.timing({ method: timing.method, durationMs: performance.now() - timing.at, ok })
  }

  return {
    post: (message) => port.postMessage(message),
    postRequest(message, deadline) {
      const { id = null, method } = message
      // A method's reservation lowers its own limit: with a reservation of 2 it is refused while
      // two places are still free, which leaves them to methods that reserve less.
      if (pending.size >= GUI_RPC_CAPACITY + GUI_RPC_QUEUE_LIMIT - guiRpcReservation(method)) {
        throw new RpcError(RpcErrorCodes.busy, 'GUI request queue full')
      }
      pending.add(id)
      const now = performance.now()
      // Both limits apply to the start of a call; one that is already timed still reports when it
      // ends later.
      if (measured < MAX_MEASURED && now - startedAt < MEASURED_MS && measuredMethods.has(method)) {
        measured += 1
        timings.set(id, { method, at: now })
      }
      try {
        if (scheduled) dispatch({ kind: 'request', message: { ...message, id }, deadline })
        else port.postMessage(message)
      } catch (error) {
        // A message that could not be posted gets no answer, so its place has to be given back
        // here.
        settle(id, false)
        throw error
      }
    },
    cancelRequest(id) {
      settle(id, false)
      dispatch({ kind: 'cancel', id })
    },
    dispose() {
      pending.clear()
      timings.clear()
      dispatch({ kind: 'dispose' })
    },
    onMessage(listener) {
      const receive = ({ data }: MessageEvent<unknown>): void => {
        // Settles before the listener runs, so a request posted from the listener finds the place
        // already free.
        if (typeof data === 'object' && data && 'id' in data && typeof data.id === 'string') settle(data.id, !('error' in data))
        listener(data)
      }
      port.addEventListener('message', receive)
      // A MessagePort with listeners added by addEventListener delivers nothing until it is
      // started.
      port.start()
      return () => port.removeEventListener('message', receive)
    },
  }
}
