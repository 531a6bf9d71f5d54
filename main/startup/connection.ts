/*
 * Opens the client's end of the connection to the background owner. The descriptor gives the
 * endpoint and the token; once the socket connects, `auth` goes out, and only a `ready` from the
 * expected instance establishes the connection. From then on each message passes the heartbeat
 * first, then replies settle their waiting control and the rest goes to `receive`. The socket's
 * `close` event is the one place where everything still waiting is failed.
 */
import { randomUUID } from 'node:crypto'
import { connect } from 'node:net'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { ACP_MAX_FRAME } from '#contract/wire/acp.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { BackgroundDescriptor } from '#contract/wire/descriptor.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'

import { readDescriptor } from './descriptor.ts'
import { ACP_ENVELOPE, framedSocket } from './framedSocket.ts'
import { createBackgroundHeartbeat } from './heartbeat.ts'
import { sendBusiness } from './sendBusiness.ts'

/** An authenticated connection to the running owner. */
export interface BackgroundConnection {
  readonly descriptor: BackgroundDescriptor
  send: (message: BackgroundWire) => void
  sendAsync: (message: BackgroundWire) => Promise<void>
  /** The owner's answer, or an `RpcError` with its code. At most 16 calls wait at once. */
  control: (control: BackgroundControl, signal?: AbortSignal) => Promise<unknown>
  /**
   * Closing from this side leads to `closed` as well.
   */
  close: () => void
}

export interface ConnectOptions {
  dataDir: string
  /** The owner must be of this very build. */
  version: string
  /** Every message but the answers to controls. A promise holds back the next one. */
  receive: (message: BackgroundWire) => void | Promise<void>
  /** Once, when an established connection has closed; a failed attempt tells by its failure alone. */
  closed: () => void
  /**
   * Ends only the attempt; once the connection is established, an abort has no effect on it.
   */
  signal?: AbortSignal
  /** Given by the bridge of an editor, which carries that protocol's messages in place of business ones. */
  clientKind?: 'acp'
}

const READY_MS = 5000
const CONTROL_MS = 95_000
const MAX_CONTROLS = 16

export async function connectBackground(options: ConnectOptions): Promise<BackgroundConnection> {
  const { dataDir, version, receive, closed, signal, clientKind } = options
  const descriptor = await readDescriptor(dataDir, signal)
  // An abort during the read must be caught here: a listener added to an already aborted signal
  // never fires. From here to the listener below nothing is awaited, so no abort slips between.
  signal?.throwIfAborted()
  if (descriptor.version !== version) throw new Error('background_version_mismatch_stop_old_owner_first')

  // Settles once, and the first outcome counts. Later calls of `fail`, such as the one on every
  // close, then change nothing.
  const ready = Promise.withResolvers<void>()
  const fail = (reason: string): void => ready.reject(new Error(reason))
  const calls = new Map<string, PromiseWithResolvers<unknown>>()
  let established = false

  const socket = connect(descriptor.endpoint)
  const wire = framedSocket(socket, {
    receive(message) {
      if (!established) return greet(message)
      if (heartbeat.receive(message)) return
      // The promise is handed on so that the socket stops reading until it settles. Replies and
      // heartbeat messages behind this one wait too.
      if (message.kind !== 'reply') return receive(message)
      // A reply that comes after its call was given up finds no entry and is dropped.
      const call = calls.get(message.id)
      if (message.ok) call?.resolve(message.result)
      else call?.reject(new RpcError(message.code ?? RpcErrorCodes.internal, 'background_control_failed'))
    },
  })
  // Its first ping is due after 15 seconds, well beyond the 5 allowed for `ready`, so it doesn't
  // disturb the greeting.
  const heartbeat = createBackgroundHeartbeat({ send: wire.send, failed: wire.close })

  function greet(message: BackgroundWire): void {
    // Comes before the close below, so that the caller gets this code and not
    // `background_disconnected`.
    if (message.kind === 'acp-error') fail(message.code)
    if (message.kind !== 'ready' || message.instance !== descriptor.instance) return wire.close()
    // The size limit changes only after the greeting, for reading and writing alike.
    if (clientKind === 'acp') wire.limit(ACP_MAX_FRAME + ACP_ENVELOPE)
    established = true
    ready.resolve()
  }

  socket.once('connect', () => {
    const { protocol, instance, token } = descriptor
    wire.send({ kind: 'auth', ...(clientKind && { clientKind }), protocol, version, instance, token, pid: process.pid })
  })
  socket.once('error', ready.reject)
  // Also follows an error or a `wire.close()`. Calls are rejected here, since no reply can reach
  // them any more.
  socket.once('close', () => {
    heartbeat.dispose()
    fail('background_disconnected')
    for (const call of calls.values()) call.reject(new Error('background_disconnected'))
    if (established) closed()
  })

  async function control(control: BackgroundControl, signal?: AbortSignal): Promise<unknown> {
    if (signal?.aborted) throw new Error('background_control_aborted')
    if (calls.size >= MAX_CONTROLS) throw new Error('background_busy')
    const id = randomUUID()
    const call = Promise.withResolvers<unknown>()
    // Ends the waiting on this side only; the owner is not told and may still carry the control
    // out.
    const giveUp = (reason: string): void => call.reject(new Error(reason))
    const onAbort = (): void => giveUp('background_control_aborted')
    const timer = setTimeout(giveUp, CONTROL_MS, 'background_control_timeout')
    signal?.addEventListener('abort', onAbort, { once: true })
    calls.set(id, call)
    // Sending stands inside the `try` because it can throw, and the entry, timer and listener must
    // go then too. A leftover entry would use up one of the 16 places for good.
    try {
      wire.send({ kind: 'control', id, control })
      return await call.promise
    } finally {
      calls.delete(id)
      clearTimeout(timer)
      signal?.removeEventListener('abort', onAbort)
    }
  }

  const send = (message: BackgroundWire): void =>
    message.kind === 'business' ? sendBusiness(wire, message.message) : wire.send(message)

  const onAbort = (): void => fail('background_connect_aborted')
  // Covers connecting and authentication together, but not the reading of the descriptor before.
  const timer = setTimeout(fail, READY_MS, 'background_auth_timeout')
  signal?.addEventListener('abort', onAbort, { once: true })
  try {
    await ready.promise
  } catch (error) {
    // A failed attempt must not leave an open socket behind. As `established` is still false,
    // `closed` isn't called.
    wire.close()
    throw error
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', onAbort)
  }
  return { descriptor, send, sendAsync: wire.sendAsync, control, close: wire.close }
}
