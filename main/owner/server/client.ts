/*
 * Runs one connection as a state machine: unauthenticated, authenticated, then attached and
 * possibly detached again. Incoming messages go to #authenticate until a heartbeat exists, and
 * after that to #receive, which hands them to the heartbeat, the controls, the interface's peer or
 * the business requests. Answers from the brain come back through settle. However the connection
 * ends, the cleanup is done once in #onClose, when the socket reports that it has closed, and the
 * context hears the first reason given.
 */
import { randomUUID, timingSafeEqual } from 'node:crypto'
import type { Socket } from 'node:net'

import { GuiHostMethods } from '#contract/host/gui.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { type Peer, createPeer } from '#contract/rpc/peer.ts'
import type { MethodTable } from '#contract/rpc/tables.ts'
import type { AcpError } from '#contract/wire/acp.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { BackgroundDescriptor } from '#contract/wire/descriptor.ts'
import type { BackgroundWire, FrameAcknowledgement } from '#contract/wire/messages.ts'
import { Emitter } from '#platform/base/event.ts'

import { type FramedSocket, MAX_FRAME, framedSocket } from '../../startup/framedSocket.ts'
import { type Heartbeat, createBackgroundHeartbeat } from '../../startup/heartbeat.ts'
import { BusinessRequests } from './businessRequests.ts'
import type { ByteBudget } from './byteBudget.ts'

/** A client as the handler of its controls sees it. */
export interface ControlClient {
  readonly id: string
  readonly pid: number
  readonly closed: boolean
}

/** What every connection shares with its server. */
export interface ClientContext {
  descriptor: Pick<BackgroundDescriptor, 'version' | 'instance' | 'token'>
  methods: MethodTable
  budget: ByteBudget
  control: (client: ControlClient, control: BackgroundControl) => Promise<unknown>
  forward: (message: unknown) => void
  requestTimedOut: (method: string) => void
  /** An attached window has drawn a picture of a Bot's browser. */
  frameDrawn: (acknowledgement: FrameAcknowledgement) => void
  /** Once, with the reason. */
  closed: (client: Client, reason: string) => void
}

export type GuiPeer = Peer<typeof GuiHostMethods, Record<never, never>>

const AUTH_MS = 5000
const AUTH_MAX_FRAME = 4096
/**
 * Counts controls still waiting for their result, not those sent in total.
 */
const MAX_CONTROLS = 16
const GUI_CALL_MS = 60_000

/** What a client may ask before it has attached. */
const OPEN_CONTROLS: ReadonlySet<BackgroundControl['type']> = new Set(['attach', 'state', 'stop-service', 'restart-brain', 'brain-state'])

/** One connection, from the first byte to the last. Whatever breaks the protocol ends it, and it alone. */
export class Client implements ControlClient {
  readonly id = randomUUID()
  readonly #context: ClientContext
  readonly #wire: FramedSocket
  readonly #requests: BusinessRequests
  readonly #guiMessages = new Emitter<unknown>()
  readonly #authTimer = setTimeout(() => this.close('auth_timeout'), AUTH_MS)
  /**
   * Also marks the client as authenticated: while it is undefined, each message is treated as a
   * login attempt.
   */
  #heartbeat: Heartbeat | undefined
  #gui: GuiPeer | undefined
  #pid = 0
  #attached = false
  /**
   * Stays true after a detach, unlike #attached.
   */
  #wasAttached = false
  #controls = 0
  /**
   * Set by our side's first close; when it stays undefined, the state of the socket supplies the
   * reason.
   */
  #closeReason: string | undefined
  #closed = false

  constructor(socket: Socket, context: ClientContext) {
    // Stored first, as the callbacks below read it through this object.
    this.#context = context
    this.#wire = framedSocket(socket, {
      limit: AUTH_MAX_FRAME,
      reserve: context.budget.reserve,
      receive: (message, length) => (this.#heartbeat ? this.#receive(message, length, this.#heartbeat) : this.#authenticate(message)),
    })
    this.#requests = new BusinessRequests({
      methods: context.methods,
      budget: context.budget,
      clientId: this.id,
      forward: context.forward,
      timedOut: context.requestTimedOut,
      answer: (message, closeReason) => this.send({ kind: 'business', message }, closeReason),
    })
    let ended = false
    // An 'end' before 'close' means the other side finished in order, and it takes precedence over
    // a transport error in the reason.
    socket.once('end', () => {
      ended = true
    })
    socket.once('close', (hadError) => this.#onClose(ended ? 'peer_closed' : hadError ? 'transport_error' : 'transport_closed'))
  }

  get pid(): number {
    return this.#pid
  }

  get authenticated(): boolean {
    return this.#heartbeat !== undefined
  }

  get attached(): boolean {
    return this.#attached
  }

  get closed(): boolean {
    return this.#closed
  }

  /** The interface's own services, while this client is one. */
  get gui(): GuiPeer | undefined {
    return this.#attached ? this.#gui : undefined
  }

  /** A client that can't take a message is closed for that reason. */
  send(message: BackgroundWire, closeReason: string): void {
    // Cleanup and late control results may still try to send after the socket has closed; they are
    // dropped here.
    if (this.#closed) return
    try {
      this.#wire.send(message)
    } catch {
      this.close(closeReason)
    }
  }

  /** False when the answer is for another client. */
  settle(route: string, message: object): boolean {
    return this.#requests.settle(route, message)
  }

  close(reason: string): void {
    // Later reasons are ignored, so a failure that follows from the closing doesn't hide its
    // cause.
    this.#closeReason ??= reason
    this.#wire.close()
  }

  #onClose(reason: string): void {
    // Set before the disposals, so that whatever they trigger can't send to this client or find
    // its interface.
    this.#closed = true
    this.#attached = false
    clearTimeout(this.#authTimer)
    this.#heartbeat?.dispose()
    this.#gui?.dispose()
    // Gives back the reserved bytes and tells the brain to forget requests that were still
    // arriving in pieces.
    this.#requests.dispose()
    this.#context.closed(this, this.#closeReason ?? reason)
  }

  #authenticate(message: BackgroundWire): void | Promise<void> {
    const { version, instance, token } = this.#context.descriptor
    if (message.kind !== 'auth') return this.close('auth_failed')
    // Compared before instance and token, so a client of another build learns why it is turned
    // away instead of just being cut off.
    if (message.version !== version) return this.#refuse('version_mismatch', 'version_mismatch')
    if (message.instance !== instance || !timingSafeEqual(Buffer.from(message.token), Buffer.from(token))) return this.close('auth_failed')
    if (message.clientKind === 'acp') return this.#refuse('attach_unsupported_platform', 'acp_unsupported')
    // From here the connection may stay idle without attaching; the heartbeat takes over from the
    // timer.
    clearTimeout(this.#authTimer)
    this.#pid = message.pid
    this.#wire.limit(MAX_FRAME)
    // Must exist before 'ready' goes out, because the client's next message is routed by it.
    this.#heartbeat = createBackgroundHeartbeat({ send: this.#wire.send, failed: (reason) => this.close(reason) })
    this.send({ kind: 'ready', instance }, 'client_send_failed')
  }

  /** Says why before it closes. */
  async #refuse(code: AcpError, reason: string): Promise<void> {
    // A failed send is ignored, since the connection closes either way.
    await this.#wire.sendAsync({ kind: 'acp-error', code }).catch(() => {})
    this.close(reason)
  }

  #receive(message: BackgroundWire, length: number, heartbeat: Heartbeat): void | Promise<void> {
    // Comes first, so the heartbeat's own messages don't reach the switch and end the connection
    // as unexpected.
    if (heartbeat.receive(message)) return
    switch (message.kind) {
      case 'control':
        if (message.control.type === 'acp-attach') return this.#refuseAcp()
        // Not awaited, so a slow control doesn't hold up the messages behind it.
        void this.#answerControl(message.id, message.control)
        return
      case 'gui':
        return this.#guiMessages.fire(message.message)
      case 'browser-frame-ack':
        // Acknowledgements from a client that isn't attached are ignored rather than punished,
        // since one may still be on its way when a window detaches.
        if (this.#attached) this.#context.frameDrawn(message)
        return
      case 'acp':
      case 'acp-error':
        return this.close('acp_frame_unexpected')
    }
    // Also catches the kinds that only the owner sends, such as 'open', even when the client is
    // attached.
    if ((message.kind !== 'business' && message.kind !== 'business-part') || !this.#attached) return this.close('business_unattached')
    const violation = message.kind === 'business' ? this.#requests.accept(message.message, length) : this.#requests.acceptPart(message, length)
    if (violation) this.close(violation)
  }

  #refuseAcp(): void | Promise<void> {
    // A connection that has served a window can't turn into an editor's, even after a detach; it
    // is closed without an explanation, while others are told the code.
    if (this.#wasAttached) return this.close('acp_attach_conflict')
    return this.#refuse('attach_unsupported_platform', 'acp_attach_failed')
  }

  async #answerControl(id: string, control: BackgroundControl): Promise<void> {
    // The count is raised before the check, so sixteen may wait at once and a seventeenth closes
    // the connection.
    if (++this.#controls > MAX_CONTROLS) return this.close('control_flood')
    // Both outcomes become a reply, so this never rejects; of an error only the code is passed on,
    // not its message.
    const reply = await this.#control(control).then(
      (result) => ({ ok: true, result }),
      (error: unknown) => ({ ok: false, code: error instanceof RpcError ? error.code : RpcErrorCodes.internal }),
    )
    this.#controls--
    this.send({ kind: 'reply', id, ...reply }, 'reply_send_failed')
  }

  async #control(control: BackgroundControl): Promise<unknown> {
    if (!this.#attached && !OPEN_CONTROLS.has(control.type)) throw new Error('client_not_attached')
    if (control.type === 'detach') {
      // Takes effect before the handler runs, so the handler already sees the interface as gone.
      this.#attached = false
      this.#gui?.dispose()
    } else if (control.type === 'attach' && !this.#attached) {
      // Replaces the peer of an earlier attach that was detached or whose control failed.
      this.#gui?.dispose()
      this.#gui = this.#createGuiPeer()
    }
    const result = await this.#context.control(this, control)
    // Attached only once the handler has succeeded, and not if the socket closed in the meantime,
    // which would undo the cleanup.
    if (control.type === 'attach' && !this.#closed) this.#attached = this.#wasAttached = true
    return result
  }

  #createGuiPeer(): GuiPeer {
    const port = {
      // Throws to the peer when the message can't be sent, whereas send would close the client.
      post: (message: unknown) => this.#wire.send({ kind: 'gui', message }),
      onMessage: this.#guiMessages.event,
    }
    return createPeer(port, { methods: GuiHostMethods, events: {}, timeoutMs: GUI_CALL_MS })
  }
}
