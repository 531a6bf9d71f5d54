import type { ShellPort } from '../api.ts'
import { Port } from './port.ts'

/** What crosses a process channel: messages of the channel itself, and those of the ports that were sent along it. */
export type WireMessage =
  | { kind: 'message'; message: unknown; ports: number[] }
  | { kind: 'post'; port: number; message: unknown }
  | { kind: 'close'; port: number }

export interface Received {
  message: unknown
  ports: ShellPort[]
}

/** Many numbered ports over one ordered channel. Only one side hands out ports, so that numbers never meet. */
export class PortWire {
  readonly #send: (message: WireMessage) => void
  readonly #ports = new Map<number, Port>()
  #next = 0

  constructor(send: (message: WireMessage) => void) {
    this.#send = send
  }

  post(message: unknown, ports: readonly ShellPort[] = []): void {
    const given = ports.map((port) => {
      if (!(port instanceof Port) || !port.unused) throw new Error('Only the unused end of a channel can be handed away')
      return { number: this.#next++, port }
    })
    this.#send({ kind: 'message', message, ports: given.map(({ number }) => number) })
    for (const { number, port } of given) this.#ports.set(number, port.transfer(this.#target(number)))
  }

  /** Gives the channel's own messages; those of ports go to their ports. */
  receive(wire: WireMessage): Received | undefined {
    switch (wire.kind) {
      case 'message':
        return { message: wire.message, ports: wire.ports.map((number) => this.#open(number)) }
      case 'post':
        this.#ports.get(wire.port)?.receive(wire.message)
        return undefined
      case 'close': {
        const port = this.#ports.get(wire.port)
        this.#ports.delete(wire.port)
        port?.receiveClose()
        return undefined
      }
    }
  }

  /** The other process is gone. */
  close(): void {
    const ports = [...this.#ports.values()]
    this.#ports.clear()
    for (const port of ports) port.receiveClose()
  }

  #open(number: number): Port {
    const port = new Port(this.#target(number))
    this.#ports.set(number, port)
    return port
  }

  #target(port: number) {
    return {
      post: (message: unknown) => this.#send({ kind: 'post', port, message }),
      close: () => {
        this.#ports.delete(port)
        this.#send({ kind: 'close', port })
      },
    }
  }
}
