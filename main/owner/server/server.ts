/*
 * Runs the owner's listening socket and shares one set of services among its clients. Each
 * accepted socket becomes a Client, which hands its requests, frame acknowledgements and its own
 * end back through a common context; requests leave by port.onMessage, and answers return by
 * port.post. Being connected, authenticated and attached are separate states: a broadcast needs
 * only authentication, while business events and browser frames need attachment. Closing turns
 * newcomers away before it ends those present.
 */
import { once } from 'node:events'
import { type Socket, createServer } from 'node:net'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { BrowserFrameMessage } from '#contract/browser/frames.ts'
import type { MethodTable } from '#contract/rpc/tables.ts'
import type { BackgroundDescriptor } from '#contract/wire/descriptor.ts'
import type { BackgroundWire, FrameAcknowledgement } from '#contract/wire/messages.ts'
import { Emitter, type Event } from '#platform/base/event.ts'

import type { GuiCall } from '../../host/host.ts'
import { MAX_FRAME } from '../../startup/framedSocket.ts'
import { encodeFrameWire } from '../../startup/frameWire.ts'
import { createByteBudget } from './byteBudget.ts'
import { Client, type ClientContext } from './client.ts'

export interface BackgroundServerOptions {
  descriptor: BackgroundDescriptor
  /** What clients may ask of the brain. */
  methods: MethodTable
  control: ClientContext['control']
  /** An authenticated client has gone. */
  disconnected: (id: string, pid: number) => Promise<void>
  failed: (error: unknown) => void
  /** Why a connection ended. */
  log: (reason: string) => void
  requestTimedOut: (method: string) => void
}

/** The owner's end of the local socket. */
export interface BackgroundServer {
  listen: () => Promise<void>
  /** The brain's side of the clients' business: their requests come out, its answers and events go in. */
  readonly port: { post: (message: unknown) => void; onMessage: Event<unknown> }
  /** Calls a service of the first attached interface. */
  readonly gui: GuiCall
  /** The live pictures of Bots' browsers, past all waiting business. */
  readonly frames: {
    /** Given to every attached window; false when there is none. */
    send: (message: BrowserFrameMessage) => boolean
    onAck: Event<FrameAcknowledgement>
  }
  /** Told to every client, attached or not. */
  broadcast: (message: BackgroundWire) => void
  close: () => Promise<void>
}

/**
 * Authentication plays no part in this count: accept() adds a client as soon as its socket is
 * taken.
 */
const MAX_CONNECTIONS = 8

export function createBackgroundServer(options: BackgroundServerOptions): BackgroundServer {
  const clients = new Set<Client>()
  const requests = new Emitter<unknown>()
  const framesDrawn = new Emitter<FrameAcknowledgement>()
  let stopping = false

  // All clients get this same object, so the byte budget of 2 * MAX_FRAME is shared between them,
  // not granted to each.
  const context: ClientContext = {
    ...options,
    budget: createByteBudget(2 * MAX_FRAME),
    forward: (message) => requests.fire(message),
    frameDrawn: (acknowledgement) => framesDrawn.fire(acknowledgement),
    closed(client, reason) {
      clients.delete(client)
      options.log(reason)
      // A connection that ends before it has authenticated is logged, but disconnected() is not
      // called for it.
      if (client.authenticated) options.disconnected(client.id, client.pid).catch(options.failed)
    },
  }

  function accept(socket: Socket): void {
    if (stopping || clients.size >= MAX_CONNECTIONS) {
      options.log('admission')
      socket.destroy()
      return
    }
    clients.add(new Client(socket, context))
  }

  function post(message: unknown): void {
    if (typeof message !== 'object' || message === null) return
    if (!('id' in message)) {
      // Without an id the message is an event, so it goes to all attached clients rather than to
      // one.
      for (const client of clients) if (client.attached) client.send({ kind: 'business', message }, 'post_failed')
      return
    }
    const { id } = message
    // An answer is offered to one client after another until settle() accepts its id. An id that
    // is no string, or that no client accepts, is dropped without a word.
    if (typeof id === 'string') for (const client of clients) if (client.settle(id, message)) return
  }

  function sendFrame(message: BrowserFrameMessage): boolean {
    const windows = [...clients].filter((client) => client.attached)
    if (windows.length === 0) return false
    // Encoded once for all windows, and only after it is known that there is one.
    const encoded = encodeFrameWire(message)
    for (const client of windows) client.send({ kind: 'browser-frame', message: encoded }, 'frame_send_failed')
    // Asked after the sending: if all the windows are closed by then, the caller hears false as if
    // there had been none.
    return windows.some((client) => !client.closed)
  }

  const gui: GuiCall = async (method, params, options) => {
    // A Set keeps the order of insertion, so the earliest connection that has a gui is chosen.
    const peer = [...clients].find((client) => client.gui)?.gui
    if (!peer) throw new RpcError(RpcErrorCodes.unsupported, 'gui_offline')
    return peer.call(method, params, options)
  }

  const listener = createServer(accept)

  return {
    async listen() {
      // Waiting starts before listen() is called, so neither outcome can be missed. An error
      // before 'listening' rejects this promise; later ones go to failed().
      const listening = once(listener, 'listening')
      listener.listen(options.descriptor.endpoint)
      await listening
      listener.on('error', options.failed)
    },
    port: { post, onMessage: requests.event },
    gui,
    frames: { send: sendFrame, onAck: framesDrawn.event },
    broadcast(message) {
      for (const client of clients) if (client.authenticated) client.send(message, 'broadcast_failed')
    },
    async close() {
      stopping = true
      // The clients go first, as the listener's close callback waits until its connections have
      // ended. Removing entries from a Set during its own iteration is allowed, so closed() may
      // run within this loop.
      for (const client of clients) client.close('server_close')
      requests.clear()
      framesDrawn.clear()
      await new Promise<void>((resolve) => listener.close(() => resolve()))
    },
  }
}
