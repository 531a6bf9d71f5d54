/*
 * Speaks the X11 wire protocol over a socket: it finds the display in the environment, sends a
 * greeting with the matching cookie, reads the root window from the reply and only then builds the
 * connection. From there on requests are counted, and incoming packets are either events passed to
 * listeners or answers matched to their request by that count. All numbers are sent and read as
 * little-endian, as the greeting announces; the authority file alone is big-endian.
 */
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { connect, type Socket } from 'node:net'
import { homedir, hostname } from 'node:os'
import { join } from 'node:path'

import { Emitter } from '../../base/event.ts'

const COOKIE = 'MIT-MAGIC-COOKIE-1'
const PACKET = 32

/** What comes from the display server: an answer by the number of its request, or an event. */
interface Packet {
  readonly kind: number
  readonly bytes: Buffer
}

/** The few words of the X protocol that a window needs which no window manager is to look after. */
export class X11Connection {
  readonly root: number
  readonly #socket: Socket
  /**
   * Keyed by the 16-bit number of the request; undefined stands for a refusal or a lost
   * connection.
   */
  readonly #answers = new Map<number, (answer: Buffer | undefined) => void>()
  readonly #event = new Emitter<Packet>()
  readonly onEvent = this.#event.event
  readonly #closed = new Emitter<void>()
  readonly onClose = this.#closed.event
  #sequence = 0
  #received: Buffer = Buffer.alloc(0)

  static async open(env: NodeJS.ProcessEnv): Promise<X11Connection> {
    // ":1.0" gives an empty host and number "1"; "desk:10" gives host "desk" and, below, TCP port
    // 6010. Without a match host stays undefined, which differs from the empty host of a local
    // display.
    const [, host, number = '0'] = /^(.*):(\d+)(?:\.\d+)?$/.exec(env['DISPLAY'] ?? '') ?? []
    if (host === undefined) throw new Error('There is no X display')
    const isLocal = host === '' || host === 'unix'
    const socket = isLocal ? connect(`/tmp/.X11-unix/X${number}`) : connect(6000 + Number(number), host)
    try {
      await once(socket, 'connect')
      socket.write(greeting(await cookieFor(number, socket.remoteAddress, env)))
      // Must finish before the constructor adds its 'data' listener, which would set the socket
      // flowing and take the bytes that are read here by hand.
      const root = await readRoot(socket)
      return new X11Connection(socket, root)
    } catch (error) {
      socket.destroy()
      throw error
    }
  }

  private constructor(socket: Socket, root: number) {
    this.#socket = socket
    this.root = root
    socket.on('data', (data: Buffer) => this.#receive(data))
    // Node throws an 'error' event that has no listener. The 'close' that follows does the
    // cleaning up.
    socket.on('error', () => {})
    socket.on('close', () => {
      for (const answer of this.#answers.values()) answer(undefined)
      this.#answers.clear()
      this.#closed.fire()
    })
  }

  /** `detail` is the second byte of a request, which means something else in each. */
  tell(code: number, detail: number, body: Buffer): void {
    const header = Buffer.alloc(4)
    header.writeUInt8(code, 0)
    header.writeUInt8(detail, 1)
    // The length counts units of four bytes, header included: a body of 10 bytes gives 1 + 3 = 4.
    header.writeUInt16LE(1 + Math.ceil(body.length / 4), 2)
    // The server numbers every request, also those without an answer, so each must be counted here
    // or later answers would reach the wrong caller. After 65,535 comes 0.
    this.#sequence = (this.#sequence + 1) & 0xffff
    this.#socket.write(Buffer.concat([header, body, padding(body.length)]))
  }

  /** Nothing when the server refuses, or has gone. */
  ask(code: number, detail: number, body: Buffer): Promise<Buffer | undefined> {
    this.tell(code, detail, body)
    const { promise, resolve } = Promise.withResolvers<Buffer | undefined>()
    // The 'close' event may already have passed, and then nothing would ever settle the promise.
    if (this.#socket.destroyed) resolve(undefined)
    else this.#answers.set(this.#sequence, resolve)
    return promise
  }

  close(): void {
    // Destroying the socket still leads to its 'close' event, so open questions get undefined and
    // onClose fires.
    this.#event.clear()
    this.#socket.destroy()
  }

  #receive(data: Buffer): void {
    // The stream has no packet borders: one chunk may hold several packets or part of one, and the
    // rest waits here for more.
    this.#received = Buffer.concat([this.#received, data])
    while (this.#received.length >= PACKET) {
      // The top bit only marks events that another client sent, so it is dropped.
      const kind = this.#received.readUInt8(0) & 0x7f
      // Answers (1) and generic events (35) may be longer than 32 bytes; a length field of 2 makes
      // 32 + 2 * 4 = 40.
      const length = PACKET + (kind === 1 || kind === 35 ? this.#received.readUInt32LE(4) * 4 : 0)
      if (this.#received.length < length) return
      const bytes = this.#received.subarray(0, length)
      this.#received = this.#received.subarray(length)
      if (kind > 1) {
        this.#event.fire({ kind, bytes })
        continue
      }
      const sequence = bytes.readUInt16LE(2)
      // Kind 0 is an error, which the asker sees as undefined. Errors of requests sent with tell
      // find no entry here and are dropped.
      this.#answers.get(sequence)?.(kind === 1 ? bytes : undefined)
      this.#answers.delete(sequence)
    }
  }
}

export const words = (...values: readonly number[]): Buffer => {
  const body = Buffer.alloc(values.length * 4)
  // The bitwise or drops fractions and turns large unsigned values into signed ones with the same
  // bits: 0xffffffff becomes -1.
  for (const [index, value] of values.entries()) body.writeInt32LE(value | 0, index * 4)
  return body
}

/**
 * The outer remainder turns 4 into 0: length 5 needs 3 bytes, length 8 none.
 */
export const padding = (length: number): Buffer => Buffer.alloc((4 - (length % 4)) % 4)

function greeting(cookie: Buffer | undefined): Buffer {
  const name = Buffer.from(cookie ? COOKIE : '')
  const head = Buffer.alloc(12)
  head.write('l')
  head.writeUInt16LE(11, 2)
  head.writeUInt16LE(name.length, 6)
  head.writeUInt16LE(cookie?.length ?? 0, 8)
  return Buffer.concat([head, name, padding(name.length), cookie ?? Buffer.alloc(0), padding(cookie?.length ?? 0)])
}

/** The first screen's background, which all windows lie on. */
async function readRoot(socket: Socket): Promise<number> {
  let answer = Buffer.alloc(0)
  // The first 8 bytes end with the length of the rest, in units of four bytes.
  while (answer.length < 8 || answer.length < 8 + answer.readUInt16LE(6) * 4) {
    const part: unknown = socket.read()
    if (part instanceof Buffer) answer = Buffer.concat([answer, part])
    else if (socket.destroyed) throw new Error('The X display refused the connection')
    else await Promise.race([once(socket, 'readable'), once(socket, 'close')])
  }
  if (answer.readUInt8(0) !== 1) throw new Error('The X display refused the connection')
  const vendor = answer.readUInt16LE(24)
  // Skips the fixed part, the padded vendor name and 8 bytes for each pixmap format: with a name
  // of 20 bytes and 7 formats, the root is at 40 + 20 + 56 = 116.
  return answer.readUInt32LE(40 + vendor + padding(vendor).length + answer.readUInt8(29) * 8)
}

const ANY_HOST = 0xffff
const THIS_HOST = 0x100
const INTERNET = 0

interface Authority {
  family: number
  address: Buffer
  cookie: Buffer
}

/** The secret by which the server knows its person's programs; some servers want none. `address` is that of another computer. */
async function cookieFor(display: string, address: string | undefined, env: NodeJS.ProcessEnv): Promise<Buffer | undefined> {
  // Without a readable file there are no entries, and the greeting goes out without a cookie.
  const file = await readFile(env['XAUTHORITY'] ?? join(homedir(), '.Xauthority')).catch(() => Buffer.alloc(0))
  const known = readAuthorities(file, display)
  const remote = address?.replace(/^::ffff:/, '')
  if (remote && remote !== '::1' && !remote.startsWith('127.')) {
    const bytes = Buffer.from(remote.split('.').map(Number))
    return known.find(({ family, address }) => family === ANY_HOST || (family === INTERNET && address.equals(bytes)))?.cookie
  }
  const own = known.find(({ family, address }) => family === ANY_HOST || (family === THIS_HOST && String(address) === hostname()))
  // The computer may have got another name since the person logged in.
  return (own ?? known.find(({ family }) => family === THIS_HOST))?.cookie
}

function readAuthorities(file: Buffer, display: string): Authority[] {
  const found: Authority[] = []
  let place = 0
  const next = (): Buffer => {
    const length = file.readUInt16BE(place)
    place += 2 + length
    return file.subarray(place - length, place)
  }
  while (place < file.length) {
    const family = file.readUInt16BE(place)
    place += 2
    // Each call moves the place on, so the order here must be that of the fields in the file.
    const [address, number, name, cookie] = [next(), next(), next(), next()]
    // An entry without a number holds for every display.
    if (String(name) === COOKIE && (number.length === 0 || String(number) === display)) found.push({ family, address, cookie })
  }
  return found
}
