import type { Socket } from 'node:net'

import { FILE_LIMIT, MAX_ATTACHMENTS } from '#contract/attachments/limits.ts'
import { type BackgroundWire, BackgroundWireSchema } from '#contract/wire/messages.ts'

/** One end of the connection between the owner and a client: whole, valid messages over a stream of bytes. */
export interface FramedSocket {
  /** Fails with "background_disconnected", and with "background_backpressure" when the peer reads too slowly, which ends the connection. */
  send: (message: BackgroundWire) => void
  /** Resolves when the system has taken the message. What doesn't fit leaves the connection as it is. */
  sendAsync: (message: BackgroundWire) => Promise<void>
  /** Ends the connection at once; what is still to be written is lost. */
  close: () => void
  /** Sets the size up to which messages are read and written. */
  limit: (bytes: number) => void
}

export interface FramedSocketOptions {
  /** A promise holds back the next message; its failure, or a throw, ends the connection. */
  receive: (message: BackgroundWire, length: number) => void | Promise<void>
  limit?: number
  /** Asked before a message of that size is read; gives how to release the bytes, or nothing to refuse the message. */
  reserve?: (length: number) => (() => void) | undefined
}

/** The largest attachments that one message may carry, as base64, and room for the message around them. */
export const MAX_FRAME = Math.ceil(FILE_LIMIT / 3) * 4 * MAX_ATTACHMENTS + 1024 * 1024

/** What the wire adds to an editor's message. */
export const ACP_ENVELOPE = 1024

const HEADER_BYTES = 4
const STEP_MS = 15_000

export function framedSocket(socket: Socket, { receive, limit = MAX_FRAME, reserve }: FramedSocketOptions): FramedSocket {
  const header = Buffer.alloc(HEADER_BYTES)
  const pendingWrites = new Set<(reason: string) => void>()
  let headerBytes = 0
  let payload: Buffer | undefined
  let payloadBytes = 0
  let release: (() => void) | undefined
  let stepTimer: NodeJS.Timeout | undefined
  let waiting = false
  let closed = false

  socket.on('data', read)
  socket.on('error', close)
  socket.on('close', finish)

  function read(block: Buffer): void {
    let rest = block
    while (rest.length > 0 && !closed) {
      if (!payload) {
        const taken = rest.copy(header, headerBytes)
        headerBytes += taken
        rest = rest.subarray(taken)
        if (headerBytes < HEADER_BYTES) return awaitStep()
        payload = beginPayload(header.readUInt32BE())
        if (!payload) return close()
      }
      const taken = rest.copy(payload, payloadBytes)
      payloadBytes += taken
      rest = rest.subarray(taken)
      if (payloadBytes < payload.length) return awaitStep()
      const handled = deliver(endPayload(payload))
      if (handled) return hold(handled, rest)
    }
  }

  function beginPayload(length: number): Buffer | undefined {
    if (length === 0 || length > limit) return undefined
    release = reserve?.(length)
    if (reserve && !release) return undefined
    endStep()
    payloadBytes = 0
    return Buffer.allocUnsafe(length)
  }

  function endPayload(complete: Buffer): Buffer {
    endStep()
    headerBytes = 0
    payload = undefined
    release?.()
    release = undefined
    return complete
  }

  function deliver(bytes: Buffer): void | Promise<void> {
    try {
      return receive(BackgroundWireSchema.parse(JSON.parse(bytes.toString())), bytes.length)
    } catch {
      close()
    }
  }

  /** Reads no further until the message is handled, so that the transport itself slows the sender down. */
  function hold(handled: Promise<void>, rest: Buffer): void {
    waiting = true
    socket.pause()
    handled.then(() => {
      waiting = false
      read(rest)
      if (!waiting && !closed) socket.resume()
    }, close)
  }

  /** A started header, and then a started payload, must be complete in time. Most are, and need no timer. */
  function awaitStep(): void {
    stepTimer ??= setTimeout(close, STEP_MS)
  }

  function endStep(): void {
    clearTimeout(stepTimer)
    stepTimer = undefined
  }

  function close(): void {
    finish()
    socket.destroy()
  }

  function finish(): void {
    closed = true
    endStep()
    payload = undefined
    release?.()
    release = undefined
    for (const fail of pendingWrites) fail('background_disconnected')
  }

  const encode = (message: BackgroundWire): Buffer => Buffer.from(JSON.stringify(BackgroundWireSchema.parse(message)))

  const fits = (bytes: Buffer): boolean =>
    bytes.length <= limit && socket.writableLength + bytes.length + HEADER_BYTES <= Math.min(MAX_FRAME, limit) + HEADER_BYTES

  function write(bytes: Buffer, written?: (error?: Error | null) => void): void {
    const length = Buffer.alloc(HEADER_BYTES)
    length.writeUInt32BE(bytes.length)
    socket.cork()
    socket.write(length)
    socket.write(bytes, written)
    socket.uncork()
  }

  return {
    send(message) {
      if (closed) throw new Error('background_disconnected')
      const bytes = encode(message)
      if (!fits(bytes)) {
        close()
        throw new Error('background_backpressure')
      }
      write(bytes)
    },
    async sendAsync(message) {
      const bytes = encode(message)
      if (closed || !fits(bytes)) throw new Error('background_backpressure')
      const { promise, resolve, reject } = Promise.withResolvers<void>()
      const fail = (reason: string): void => reject(new Error(reason))
      const timer = setTimeout(() => {
        fail('background_backpressure')
        close()
      }, STEP_MS)
      pendingWrites.add(fail)
      write(bytes, (error) => (error ? fail('background_disconnected') : resolve()))
      try {
        await promise
      } finally {
        clearTimeout(timer)
        pendingWrites.delete(fail)
      }
    },
    close,
    limit: (bytes) => {
      limit = bytes
    },
  }
}
