import { PortReservedMessageSchema, type PortCancelMessage, type PortStreamMessage } from './frames.ts'
import type { RpcPort } from './port.ts'

type Unsubscribe = () => void

/** One end of an ordered channel of whole messages, which waits with them until it is started. */
export interface MessageEnd {
  post(message: unknown): void
  onMessage(listener: (message: unknown) => void): Unsubscribe
  onClose(listener: () => void): Unsubscribe
  start(): void
  close(): void
}

/**
 * Carries cancellations and partial results beside the JSON-RPC messages. Both ends of a channel have to be wrapped.
 * The channel starts once the code that made the port has registered what it serves.
 */
export function framePort(end: MessageEnd): RpcPort {
  const messages = new Set<(message: unknown) => void>()
  const cancellations = new Set<(id: string) => void>()
  const streams = new Set<(frame: PortStreamMessage) => void>()
  const closings = new Set<() => void>()
  let closed = false

  const receiveReserved = (message: object) => {
    const frame = PortReservedMessageSchema.safeParse(message)
    if (!frame.success) {
      end.close()
      close()
    } else if (frame.data.$veskbot === 'rpc.cancel') {
      for (const listener of cancellations) listener(frame.data.id)
    } else {
      for (const listener of streams) listener(frame.data)
    }
  }

  const unsubscribe = end.onMessage((message) => {
    if (typeof message === 'object' && message !== null && Object.hasOwn(message, '$veskbot')) receiveReserved(message)
    else for (const listener of messages) listener(message)
  })

  const close = () => {
    if (closed) return
    closed = true
    unsubscribe()
    unsubscribeClose()
    for (const listener of closings) listener()
  }
  const unsubscribeClose = end.onClose(close)
  queueMicrotask(() => end.start())

  return {
    post: (message) => end.post(message),
    onMessage: (listener) => added(messages, listener),
    cancelRequest: (id) => end.post({ $veskbot: 'rpc.cancel', id } satisfies PortCancelMessage),
    onRequestCancel: (listener) => added(cancellations, listener),
    sendStream: (frame) => end.post(frame),
    onRequestStream: (listener) => added(streams, listener),
    onClose(listener) {
      if (closed) queueMicrotask(listener)
      return added(closings, listener)
    },
    dispose() {
      end.close()
      close()
    },
  }
}

function added<Listener>(listeners: Set<Listener>, listener: Listener): Unsubscribe {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
