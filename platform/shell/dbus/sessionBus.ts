/*
 * Logs in to the bus in lines of text, then exchanges binary messages over the same socket. Each
 * message sent gets the next serial, and a call waits under its serial until an answer or error
 * names it. Incoming bytes are gathered until a message is whole, then signals and calls go to the
 * listener, and what it returns for a call is sent back. Closing the socket rejects the calls that
 * still wait.
 */
import { once } from 'node:events'
import { connect, type Socket } from 'node:net'

import { type BusValue, decode, encode } from './codec.ts'

/** What another program asks of an object of ours, or tells everybody. */
export interface BusMessage {
  readonly path: string
  readonly interface: string
  readonly member: string
  readonly body: readonly BusValue[]
}

/** Values with the types that they have. */
export interface BusBody {
  readonly signature: string
  readonly values: readonly BusValue[]
}

export interface BusTarget {
  readonly destination?: string
  readonly path: string
  readonly interface: string
  readonly member: string
}

export interface BusListener {
  /** Answers a call; nothing where there is no such method. */
  answer(call: BusMessage): BusBody | undefined
  signalled(signal: BusMessage): void
}

const BUS = { destination: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' }
const kinds = { call: 1, answer: 2, error: 3, signal: 4 } as const
/** What a header may hold, with its number and type. */
const fields = [
  ['path', 1, 'o'], ['interface', 2, 's'], ['member', 3, 's'], ['error', 4, 's'],
  ['answered', 5, 'u'], ['destination', 6, 's'], ['sender', 7, 's'], ['signature', 8, 'g'],
] as const
/**
 * Four single bytes and three numbers of four bytes: enough to tell how long the whole message is.
 */
const FIXED_BYTES = 16
const LITTLE_ENDIAN = 'l'.charCodeAt(0)

type Header = Partial<Record<(typeof fields)[number][0], string | number>>

export const emptyBody: BusBody = { signature: '', values: [] }

/** A connection to the bus on which the programs of one desktop talk to each other. It keeps nobody alive. */
export class SessionBus {
  readonly #socket: Socket
  readonly #listener: BusListener
  /**
   * Calls without an answer yet, by the serial they were sent with.
   */
  readonly #waiting = new Map<number, PromiseWithResolvers<readonly BusValue[]>>()
  #received: Buffer = Buffer.alloc(0)
  #serial = 0

  /** Joins the bus of an address as it stands in DBUS_SESSION_BUS_ADDRESS. */
  static async open(address: string, listener: BusListener): Promise<SessionBus> {
    const socket = connect(socketPath(address))
    try {
      await once(socket, 'connect')
      // The user's number as text, each character in hex: 1000 becomes `31303030`.
      const user = Buffer.from(String(process.getuid?.())).toString('hex')
      socket.write(`\0AUTH EXTERNAL ${user}\r\n`)
      const [answer]: unknown[] = await once(socket, 'data')
      if (!String(answer).startsWith('OK ')) throw new Error('The session bus refuses this user')
      socket.write('BEGIN\r\n')
      // Made only now, so that the login's lines never reach `#receive`, which expects messages.
      const bus = new SessionBus(socket, listener)
      // The bus wants this call before any other.
      await bus.call({ ...BUS, member: 'Hello' })
      return bus
    } catch (error) {
      socket.destroy()
      throw error
    }
  }

  private constructor(socket: Socket, listener: BusListener) {
    this.#socket = socket
    this.#listener = listener
    socket.unref()
    socket.on('data', (data: Buffer) => this.#receive(data))
    // Without a listener an error would be thrown and end the process. The close that follows it
    // rejects the calls.
    socket.on('error', () => {})
    socket.on('close', () => {
      for (const call of this.#waiting.values()) call.reject(new Error('The session bus has gone'))
      this.#waiting.clear()
    })
  }

  call(target: BusTarget, body = emptyBody): Promise<readonly BusValue[]> {
    const call = Promise.withResolvers<readonly BusValue[]>()
    // Sending comes first as it gives the serial. The answer can't be missed, since data is only
    // read in a later turn.
    this.#waiting.set(this.#send(kinds.call, { ...target }, body), call)
    return call.promise
  }

  /** From now on the listener hears such signals. */
  async listen(rule: string): Promise<void> {
    // `member='Lock'` is sent as `type='signal',member='Lock'`.
    await this.call({ ...BUS, member: 'AddMatch' }, { signature: 's', values: [`type='signal',${rule}`] })
  }

  signal(source: Omit<BusTarget, 'destination'>, body = emptyBody): void {
    this.#send(kinds.signal, { ...source }, body)
  }

  close(): void {
    this.#socket.destroy()
  }

  #send(kind: number, header: Header, { signature, values }: BusBody): number {
    const serial = ++this.#serial
    const content = encode(signature, values)
    const known: Header = { ...header, ...(signature && { signature }) }
    // Only the fields that are set are written, each as its number and a variant.
    const entries = fields.flatMap(([name, code, type]): BusValue[] => {
      const value = known[name]
      return value === undefined ? [] : [[code, { type, value }]]
    })
    // The last three values are the body's length, its message's serial and the fields.
    const head = encode('yyyyuua(yv)', [LITTLE_ENDIAN, kind, 0, 1, content.length, serial, entries])
    // The body begins at a multiple of 8, as `encode` assumed: a head of 61 bytes gets three
    // zeros. They count in neither length, so the receiver has to reckon them itself.
    this.#socket.write(Buffer.concat([head, Buffer.alloc(padded(head.length) - head.length), content]))
    return serial
  }

  #receive(data: Buffer): void {
    // One chunk may hold part of a message or several, so the loop takes all that are whole and
    // keeps the rest.
    this.#received = Buffer.concat([this.#received, data])
    while (this.#received.length >= FIXED_BYTES) {
      // Programs of one computer write numbers alike.
      if (this.#received[0] !== LITTLE_ENDIAN) return this.close()
      // At 12 stands the length of the fields, at 4 that of the body. With 45 and 10 the fields
      // end at 61, the body starts at 64 and the message ends at 74.
      const start = padded(FIXED_BYTES + this.#received.readUInt32LE(12))
      const end = start + this.#received.readUInt32LE(4)
      if (this.#received.length < end) return
      const message = this.#received.subarray(0, end)
      this.#received = this.#received.subarray(end)
      this.#take(message, start)
    }
  }

  #take(message: Buffer, start: number): void {
    const [, kind, , , , serial, list] = decode('yyyyuua(yv)', message)
    const header = readHeader(list)
    const text = (name: keyof Header): string => String(header[name] ?? '')
    // The body is cut out at a multiple of 8, so the reader's padding agrees with the sender's.
    const body = decode(text('signature'), message.subarray(start))
    const content: BusMessage = { path: text('path'), interface: text('interface'), member: text('member'), body }
    if (kind === kinds.signal) return this.#listener.signalled(content)
    if (kind === kinds.call) return this.#answer(content, Number(serial), text('sender'))
    // What is neither signal nor call settles a call of ours. A serial that nobody waits for is
    // ignored.
    const answered = Number(header.answered)
    const call = this.#waiting.get(answered)
    this.#waiting.delete(answered)
    if (kind === kinds.answer) call?.resolve(body)
    else call?.reject(new Error(text('error')))
  }

  /**
   * The reply goes to the call's sender and bears the call's serial, by which the sender finds it.
   * It is made at once, so the listener can't answer later.
   */
  #answer(call: BusMessage, answered: number, destination: string): void {
    const answer = this.#listener.answer(call)
    if (answer) this.#send(kinds.answer, { answered, destination }, answer)
    else this.#send(kinds.error, { answered, destination, error: 'org.freedesktop.DBus.Error.UnknownMethod' }, emptyBody)
  }
}

function readHeader(list: BusValue | undefined): Header {
  const header: Header = {}
  for (const entry of Array.isArray(list) ? list : []) {
    const [code, variant] = Array.isArray(entry) ? entry : []
    // Fields with an unknown number are passed over.
    const field = fields.find(([, number]) => number === code)
    const value = typeof variant === 'object' && 'value' in variant ? variant.value : undefined
    if (field && (typeof value === 'string' || typeof value === 'number')) header[field[0]] = value
  }
  return header
}

const padded = (length: number): number => Math.ceil(length / 8) * 8

/** Of several ways to the bus, the first that is a local socket. */
function socketPath(address: string): string {
  // From `tcp:host=a;unix:path=/run/bus,guid=1` this takes `path` and `/run/bus`. The value ends
  // at a comma or semicolon, which is why the address escapes such characters.
  const [, kind, path = ''] = /(?:^|;)unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/.exec(address) ?? []
  if (!kind) throw new Error('There is no local session bus')
  // An abstract socket has no file: its name is marked by a leading zero byte.
  return `${kind === 'abstract' ? '\0' : ''}${decodeURIComponent(path)}`
}
