import type { ShellPort } from '../api.ts'
import { type FromPage, type PageWire, PIECE_LENGTH, type ToPage } from '../bridge/messages.ts'
import { pack, unpack } from '../bridge/pack.ts'
import { INBOX } from '../bridge/scripts.ts'
import type { Session } from '../chromium/devTools.ts'
import { PortWire } from '../ports/wire.ts'

const toBase64 = (bytes: Uint8Array): string => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
const fromBase64 = (text: string): Uint8Array => Uint8Array.from(Buffer.from(text, 'base64'))

/** The way to one loaded document's bridge. What is sent after the document has gone reaches nobody, least of all its successor. */
export class PageDocument {
  readonly #session: Session
  readonly #context: string
  readonly #wire = new PortWire((message) => this.#deliver(message))
  #received: string[] = []
  #pieces: string[] = []
  #open = true

  constructor(session: Session, context: string) {
    this.#session = session
    this.#context = context
  }

  post(message: ToPage, port?: ShellPort): void {
    this.#wire.post(message, port ? [port] : [])
  }

  /** Takes a text from the page and gives the message that it ends, unless that was for a port. */
  receive(piece: string): FromPage | undefined {
    this.#received.push(piece.slice(1))
    if (piece.startsWith('+')) return undefined
    const text = this.#received.join('')
    this.#received = []
    return this.#wire.receive(unpack(text, fromBase64) as PageWire)?.message as FromPage | undefined
  }

  /** The local path behind a file that the page has announced. */
  async filePath(id: number): Promise<string | undefined> {
    const { result } = await this.#session.send('Runtime.callFunctionOn', {
      functionDeclaration: `(id) => ${INBOX}.takeFile(id)`,
      uniqueContextId: this.#context,
      arguments: [{ value: id }],
    })
    if (!result.objectId) return undefined
    const { path } = await this.#session.send('DOM.getFileInfo', { objectId: result.objectId })
    return path || undefined
  }

  close(): void {
    this.#open = false
    this.#wire.close()
  }

  #deliver(message: PageWire): void {
    const text = pack(message, toBase64)
    let start = 0
    for (; text.length - start > PIECE_LENGTH; start += PIECE_LENGTH) this.#push(`+${text.slice(start, start + PIECE_LENGTH)}`)
    this.#push(`.${text.slice(start)}`)
  }

  /** What is said in one turn goes in one command, as far as it is short. */
  #push(piece: string): void {
    if (this.#pieces.length === 0) queueMicrotask(() => this.#flush())
    this.#pieces.push(piece)
    if (piece.length > PIECE_LENGTH) this.#flush()
  }

  #flush(): void {
    const pieces = this.#pieces
    this.#pieces = []
    if (pieces.length === 0 || !this.#open) return
    this.#session.tell('Runtime.callFunctionOn', {
      functionDeclaration: `(...pieces) => ${INBOX}.receive(pieces)`,
      uniqueContextId: this.#context,
      arguments: pieces.map((value) => ({ value })),
      silent: true,
    })
  }
}
