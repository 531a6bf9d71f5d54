import { randomUUID } from 'node:crypto'

import { BUSINESS_PORT_CHANNEL, STATUS_CHANNEL } from '#contract/desktop/channels.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { EventBuffer } from '#contract/rpc/eventBuffer.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import type { BackgroundStatus } from '#contract/wire/status.ts'
import type { Shell, ShellPort, ShellWindow } from '#platform/shell/api.ts'

import { MAX_FRAME } from '../startup/framedSocket.ts'
import { createGuiRequestQueue } from './requestQueue.ts'

export interface GuiBusinessOptions {
  createChannel: Shell['createChannel']
  window: Pick<ShellWindow, 'destroyed' | 'send'>
  /** Sends to the owner, or throws. */
  send: (message: BackgroundWire) => void
  status: () => BackgroundStatus['state']
  /** A port has been handed out. */
  ready: () => void
  /** The transport to the owner or the page broke. */
  failed: () => void
}

/** Gives the page one port at a time for its business with the brain, and tells it the brain's status. */
export interface GuiBusiness {
  /** The page asks for a port. */
  ready(): void
  readonly available: boolean
  statusChanged(): void
  /** One business message of the owner: an answer, or an event for the page. */
  receive(message: unknown): void
  disconnected(): void
  /** The page's document has been replaced. */
  reloading(): void
  dispose(): void
}

export function createGuiBusiness({ createChannel, window, send, status, ready, failed }: GuiBusinessOptions): GuiBusiness {
  const statusEvents = new EventBuffer(Events, 1)
  /** The page has asked for a port since its document loaded. */
  let waiting = false
  let port: ShellPort | undefined
  /** Never used again once replaced, so that nothing of an old page reaches the next one. */
  let document: string = randomUUID()

  const queue = createGuiRequestQueue({
    methods: Methods,
    maxBytes: MAX_FRAME,
    send: (message) => send({ kind: 'business', message }),
    reply: (owner, message) => {
      if (owner === document) post(message)
    },
    failed,
  })

  function post(message: unknown): void {
    try {
      port?.post(message)
    } catch {
      failed()
    }
  }

  function reset(): void {
    queue.retire(document)
    const closing = port
    port = undefined
    document = randomUUID()
    closing?.close()
  }

  function publishStatus(): void {
    if (!waiting || window.destroyed) return
    const state = status()
    window.send(STATUS_CHANNEL, statusEvents.append('brain.status', { state: state === 'stopped' ? 'starting' : state }))
  }

  function handOut(): void {
    reset()
    if (status() !== 'ready') return publishStatus()
    const owner = document
    const [own, pages] = createChannel()
    port = own
    own.onMessage((message) => {
      if (owner === document) queue.receive(owner, message)
    })
    own.onClose(() => {
      queue.retire(owner)
      if (port === own) port = undefined
    })
    own.start()
    window.send(BUSINESS_PORT_CHANNEL, { scheduled: true }, pages)
    publishStatus()
    ready()
  }

  return {
    ready() {
      waiting = true
      handOut()
    },
    get available() {
      return port !== undefined && waiting && status() === 'ready'
    },
    statusChanged() {
      if (waiting && status() === 'ready') return handOut()
      reset()
      publishStatus()
    },
    receive(message) {
      if (typeof message === 'object' && message && 'id' in message) queue.response(message)
      else if (waiting) post(message)
    },
    disconnected: () => queue.disconnected(),
    reloading() {
      waiting = false
      reset()
    },
    dispose() {
      waiting = false
      reset()
      queue.dispose()
    },
  }
}
