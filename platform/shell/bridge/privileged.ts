/*
 * Builds, in the isolated world of a page, the `shellBridge` that privileged scripts use and the
 * inbox through which the process reaches it. Outgoing messages are packed to text, cut into
 * pieces and handed to `deliver`; incoming pieces are joined, unpacked and passed to the waiting
 * request, the listeners of a channel or a port. Requests and file questions draw ids from one
 * counter, so an answer needs nothing but its id to find its promise.
 */
import type { openBorder } from './border.ts'
import type { FromPage, PageWire, ToPage } from './messages.ts'
import type { pack, unpack } from './pack.ts'
import type { PagePort, ShellBridge } from './types.ts'
import type { watchWindow } from './watchWindow.ts'

export interface PrivilegedOptions extends Pick<ShellBridge, 'argv' | 'platform' | 'env'> {
  here: string
  there: string
  pieceLength: number
}

/** How the process reaches into the privileged world. */
export interface Inbox {
  receive(pieces: readonly string[]): void
  takeFile(id: number): File | undefined
}

interface Tools {
  openBorder: typeof openBorder
  pack: typeof pack
  unpack: typeof unpack
  watchWindow: typeof watchWindow
  /** Hands a text to the process. */
  deliver: (text: string) => void
}

/** Makes a page's `shellBridge`. Put into pages as its source text, it refers to nothing but its arguments. */
export function createBridge(options: PrivilegedOptions, tools: Tools): { bridge: ShellBridge; inbox: Inbox } {
  const listeners = new Map<string, Set<(value: unknown, port?: PagePort) => void>>()
  const requests = new Map<number, PromiseWithResolvers<unknown>>()
  const ports = new Map<number, PagePort>()
  const files = new Map<number, File>()
  let next = 0

  const toBase64 = (bytes: Uint8Array): string => {
    if ('toBase64' in bytes && typeof bytes.toBase64 === 'function') return String(bytes.toBase64())
    let text = ''
    // One spread call over a large array can exceed the engine's limit on arguments, so the bytes
    // are turned into characters in slices.
    for (let start = 0; start < bytes.length; start += 32_768) text += String.fromCharCode(...bytes.subarray(start, start + 32_768))
    return btoa(text)
  }
  const fromBase64 = (text: string): Uint8Array => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

  function post(wire: PageWire): void {
    const text = tools.pack(wire, toBase64)
    // The mark tells whether more follows: with a `pieceLength` of 10, a text of 25 characters
    // leaves as `+` with 10, `+` with 10 and `.` with 5. Exactly 10 characters make a single `.`
    // piece.
    let start = 0
    for (; text.length - start > options.pieceLength; start += options.pieceLength) {
      tools.deliver(`+${text.slice(start, start + options.pieceLength)}`)
    }
    tools.deliver(`.${text.slice(start)}`)
  }
  const tell = (message: FromPage): void => post({ kind: 'message', message, ports: [] })

  function ask(question: (id: number) => FromPage): Promise<unknown> {
    const id = ++next
    const answer = Promise.withResolvers<unknown>()
    // Registered before the question leaves, so that the answer finds its promise however soon it
    // comes.
    requests.set(id, answer)
    tell(question(id))
    return answer.promise
  }

  function openPort(number: number): PagePort {
    const { port1: near, port2: far } = new MessageChannel()
    near.addEventListener('message', (event) => {
      if ('data' in event) post({ kind: 'post', port: number, message: event.data })
    })
    near.addEventListener('close', () => {
      // `receive` removes the entry before it closes a port, so a close that came from the process
      // is not sent back to it.
      if (ports.delete(number)) post({ kind: 'close', port: number })
    })
    // Listeners added with `addEventListener` do not start a port by themselves; without this its
    // messages would stay queued.
    near.start()
    ports.set(number, near)
    return far
  }

  function receive(wire: PageWire): void {
    if (wire.kind === 'post') ports.get(wire.port)?.postMessage(wire.message)
    else if (wire.kind === 'close') {
      const port = ports.get(wire.port)
      ports.delete(wire.port)
      port?.close()
    } else {
      const message = wire.message as ToPage
      if (message.kind === 'answer') {
        const request = requests.get(message.id)
        requests.delete(message.id)
        if (message.error === undefined) request?.resolve(message.value)
        else request?.reject(new Error(message.error))
        return
      }
      // Only the first port is used. All listeners of the channel get the same object, and just
      // one of them can transfer it onward.
      const port = wire.ports[0] === undefined ? undefined : openPort(wire.ports[0])
      for (const listener of listeners.get(message.channel) ?? []) listener(message.value, port)
    }
  }

  let define: ((name: string, value: unknown) => void) | undefined
  const exposed: [string, unknown][] = []
  // When the page's half is already listening, `onOffer` runs within this very call, so `define`
  // and `exposed` must be declared above it. What is exposed before the offer waits and is then
  // defined in order.
  tools.openBorder({
    here: options.here,
    there: options.there,
    onOffer(offered) {
      if (define || typeof offered !== 'function') return
      define = (name, value) => void Reflect.apply(offered, undefined, [name, value])
      for (const [name, value] of exposed) define(name, value)
    },
  })

  tools.watchWindow((event) => tell({ kind: 'window', event }), (url) => tell({ kind: 'link', url }))

  // Kept between calls, since the pieces of one message may come in several batches and one batch
  // may end several messages.
  let parts: string[] = []
  return {
    inbox: {
      receive(pieces) {
        for (const piece of pieces) {
          parts.push(piece.slice(1))
          if (piece[0] === '+') continue
          const text = parts.join('')
          parts = []
          receive(tools.unpack(text, fromBase64) as PageWire)
        }
      },
      takeFile(id) {
        const file = files.get(id)
        files.delete(id)
        return file
      },
    },
    bridge: {
      argv: options.argv,
      platform: options.platform,
      env: options.env,
      request: (channel, value) => ask((id) => ({ kind: 'request', id, channel, value })),
      send: (channel, value) => tell({ kind: 'send', channel, value }),
      on(channel, listener) {
        // A set holds a listener once: added twice, it is called once, and the first stop removes
        // it.
        const known = listeners.get(channel) ?? new Set()
        listeners.set(channel, known.add(listener))
        return () => void known.delete(listener)
      },
      expose(name, api) {
        if (define) define(name, api)
        else exposed.push([name, api])
      },
      async filePath(file) {
        // Only the id goes to the process. The file is stored before the message is sent, so that
        // `takeFile` can already hand it out, which it does once.
        const path = await ask((id) => {
          files.set(id, file)
          return { kind: 'file', id }
        })
        return typeof path === 'string' ? path : null
      },
    },
  }
}
