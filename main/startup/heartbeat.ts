import type { BackgroundWire } from '#contract/wire/messages.ts'

export type HeartbeatFailure = 'heartbeat_timeout' | 'heartbeat_send_failed'

export interface Heartbeat {
  /** Takes every message before anybody else does; true when it was the heartbeat's own. */
  receive: (message: BackgroundWire) => boolean
  dispose: () => void
}

export const HEARTBEAT_IDLE_MS = 15_000
export const HEARTBEAT_TIMEOUT_MS = 90_000

/** Asks a silent peer for a sign of life, and reports once when none comes. What we send ourselves proves nothing. */
export function createBackgroundHeartbeat(options: {
  send: (message: BackgroundWire) => void
  failed: (reason: HeartbeatFailure) => void
}): Heartbeat {
  let stopped = false
  let probing = false
  let heard = performance.now()
  let timer = setTimeout(idle, HEARTBEAT_IDLE_MS)
  let expiry: NodeJS.Immediate | undefined

  function idle(): void {
    const missing = HEARTBEAT_IDLE_MS - (performance.now() - heard)
    if (missing > 0) {
      timer = setTimeout(idle, Math.ceil(missing))
      return
    }
    probing = true
    // After a sleep of the machine the timer fires before the answers that wait in the socket are read.
    timer = setTimeout(() => (expiry = setImmediate(() => fail('heartbeat_timeout'))), HEARTBEAT_TIMEOUT_MS)
    send('ping')
  }

  function send(kind: 'ping' | 'pong'): void {
    try {
      options.send({ kind })
    } catch {
      fail('heartbeat_send_failed')
    }
  }

  function fail(reason: HeartbeatFailure): void {
    if (stopped) return
    dispose()
    options.failed(reason)
  }

  function dispose(): void {
    stopped = true
    clearTimeout(timer)
    clearImmediate(expiry)
  }

  return {
    receive(message) {
      if (stopped) return false
      heard = performance.now()
      if (probing) {
        probing = false
        clearTimeout(timer)
        clearImmediate(expiry)
        timer = setTimeout(idle, HEARTBEAT_IDLE_MS)
      }
      if (message.kind === 'ping') send('pong')
      return message.kind === 'ping' || message.kind === 'pong'
    },
    dispose,
  }
}
