import { deserializeMessage, type JSONRPCMessage, serializeMessage, type Transport } from '@modelcontextprotocol/client'

/** More than any message is worth; a server that goes on without an end of the line is cut off. */
const MAX_LINE = 8 * 1024 * 1024
/** So much waits for a server that doesn't read; one that asks without end would fill this process's memory. */
const MAX_UNREAD = 8 * 1024 * 1024

export interface LineStream {
  write(text: string): Promise<void>
  /** Ends whoever is on the other side. */
  close(): Promise<void>
}

/** Speaks with a local server, one message a line. Whoever reads its output hands it over with `receive`, and its end with `end`. */
export class LineTransport implements Transport {
  onclose?: () => void
  onerror?: (error: Error) => void
  onmessage?: (message: JSONRPCMessage) => void
  readonly #stream: LineStream
  #pieces: string[] = []
  #length = 0
  /** What came since the last message and was none. */
  #noise = 0
  #unread = 0
  #isEnded = false

  constructor(stream: LineStream) {
    this.#stream = stream
  }

  async start(): Promise<void> {
    if (this.#isEnded) throw new Error('The server has ended.')
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const text = serializeMessage(message)
    // One message alone may be as large as it has to be.
    if (this.#unread > MAX_UNREAD) void this.close().catch(() => {})
    if (this.#isEnded) throw new Error('The server has ended.')
    this.#unread += text.length
    try {
      await this.#stream.write(text)
    } finally {
      this.#unread -= text.length
    }
  }

  async close(): Promise<void> {
    this.end()
    await this.#stream.close()
  }

  receive(text: string): void {
    let from = 0
    for (let end = text.indexOf('\n'); end >= 0 && !this.#isEnded; end = text.indexOf('\n', from)) {
      this.#add(text.slice(from, end))
      from = end + 1
      const line = this.#pieces.join('')
      this.#pieces = []
      this.#length = 0
      this.#take(line)
    }
    this.#add(text.slice(from))
  }

  /** The other side is gone. */
  end(): void {
    if (this.#isEnded) return
    this.#isEnded = true
    this.#pieces = []
    this.onclose?.()
  }

  #add(piece: string): void {
    if (this.#isEnded) return
    this.#pieces.push(piece)
    this.#length += piece.length
    if (this.#length > MAX_LINE) void this.close().catch(() => {})
  }

  /** Many servers also print what is meant for people. */
  #take(line: string): void {
    if (line.trim() === '') return
    let message: JSONRPCMessage
    try {
      message = deserializeMessage(line)
    } catch (error) {
      this.#noise += line.length
      if (this.#noise > MAX_LINE) void this.close().catch(() => {})
      this.onerror?.(error instanceof Error ? error : new Error(String(error)))
      return
    }
    this.#noise = 0
    this.onmessage?.(message)
  }
}
