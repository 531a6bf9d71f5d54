import { Emitter, type Event } from '../../base/event.ts'
import { PortWire, type Received, type WireMessage } from '../ports/wire.ts'

/** A forked child's way to the process that forked it. */
export interface ParentPort {
  /** Messages and the ports that came with them. They wait until the first listener is there. */
  readonly onMessage: Event<Received>
  post(message: unknown): void
  /** Ends this process once everything posted has left it. */
  exit(code: number): Promise<never>
}

/** Opens the way to the parent, once a process; undefined when this process is no forked child. */
export function openParentPort(): ParentPort | undefined {
  const send = process.send?.bind(process)
  if (!send) return undefined
  const messages = new Emitter<Received>()
  const wire = new PortWire((message) => {
    if (process.connected) send(message, undefined, undefined, () => {})
  })
  // A child must not outlive its parent, whose successor would wait for it.
  process.once('disconnect', () => process.exit(1))
  // A terminal or a logout tells all processes to end. The parent hears it too, and stops its child in order.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {})
  const listen = (): void => {
    process.on('message', (message) => {
      const own = wire.receive(message as WireMessage)
      if (own) messages.fire(own)
    })
  }
  let listening = false
  return {
    onMessage: (listener) => {
      const stop = messages.event(listener)
      if (!listening) listen()
      listening = true
      return stop
    },
    post: (message) => wire.post(message),
    async exit(code) {
      // The channel keeps its order: when this last message is written, all others are.
      await new Promise<void>((resolve) => {
        if (process.connected) send({ kind: 'close', port: -1 } satisfies WireMessage, undefined, undefined, () => resolve())
        else resolve()
      })
      process.exit(code)
    },
  }
}
