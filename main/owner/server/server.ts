import { once } from 'node:events'
import { type Socket, createServer } from 'node:net'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { MethodTable } from '#contract/rpc/tables.ts'
import type { BackgroundDescriptor } from '#contract/wire/descriptor.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { Emitter, type Event } from '#platform/base/event.ts'

import type { GuiCall } from '../../host/host.ts'
import { MAX_FRAME } from '../../startup/framedSocket.ts'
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
  /** Told to every client, attached or not. */
  broadcast: (message: BackgroundWire) => void
  close: () => Promise<void>
}

const MAX_CONNECTIONS = 8

export function createBackgroundServer(options: BackgroundServerOptions): BackgroundServer {
  const clients = new Set<Client>()
  const requests = new Emitter<unknown>()
  let stopping = false

  const context: ClientContext = {
    ...options,
    budget: createByteBudget(2 * MAX_FRAME),
    forward: (message) => requests.fire(message),
    closed(client, reason) {
      clients.delete(client)
      options.log(reason)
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
      for (const client of clients) if (client.attached) client.send({ kind: 'business', message }, 'post_failed')
      return
    }
    const { id } = message
    if (typeof id === 'string') for (const client of clients) if (client.settle(id, message)) return
  }

  const gui: GuiCall = async (method, params, options) => {
    const peer = [...clients].find((client) => client.gui)?.gui
    if (!peer) throw new RpcError(RpcErrorCodes.unsupported, 'gui_offline')
    return peer.call(method, params, options)
  }

  const listener = createServer(accept)

  return {
    async listen() {
      const listening = once(listener, 'listening')
      listener.listen(options.descriptor.endpoint)
      await listening
      listener.on('error', options.failed)
    },
    port: { post, onMessage: requests.event },
    gui,
    broadcast(message) {
      for (const client of clients) if (client.authenticated) client.send(message, 'broadcast_failed')
    },
    async close() {
      stopping = true
      for (const client of clients) client.close('server_close')
      requests.clear()
      await new Promise<void>((resolve) => listener.close(() => resolve()))
    },
  }
}
