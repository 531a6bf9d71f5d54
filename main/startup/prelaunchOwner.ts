import type { BackgroundWire } from '#contract/wire/messages.ts'

import type { BackgroundConnection } from './connection.ts'
import { type LaunchOptions, type LaunchProgress, launchBackground } from './launchOwner.ts'

export interface PrelaunchHandlers {
  receive: (message: BackgroundWire) => void | Promise<void>
  closed: () => void
  /** With the time since the process started, in milliseconds. */
  progress?: (event: LaunchProgress, at: number) => void
}

export interface OwnerPrelaunch {
  /** Resolves at the first sign of how the launch goes, and never fails. */
  readonly decided: Promise<void>
  /** Hands the connection over, with all that has happened on it; works once. */
  take: (handlers: PrelaunchHandlers) => Promise<BackgroundConnection>
  /** Gives up what nobody has taken. */
  dispose: () => void
}

const MAX_MILESTONES = 128
const MAX_MESSAGES = 256

/** Finds or starts the owner while the interface itself still starts, and keeps everything until the interface takes over. */
export function prelaunchBackground(
  options: Omit<LaunchOptions, 'signal' | 'retiringPid' | 'progress' | 'receive' | 'closed'>,
): OwnerPrelaunch {
  const abort = new AbortController()
  const decided = Promise.withResolvers<void>()
  const milestones: [LaunchProgress, number][] = []
  const messages: BackgroundWire[] = []
  let handlers: PrelaunchHandlers | undefined
  let taking = false
  let closed = false

  const launch = launchBackground({
    ...options,
    signal: abort.signal,
    progress(event) {
      decided.resolve()
      const at = performance.now()
      if (handlers) handlers.progress?.(event, at)
      else if (milestones.length < MAX_MILESTONES) milestones.push([event, at])
    },
    receive(message) {
      if (handlers) return handlers.receive(message)
      if (messages.length < MAX_MESSAGES) messages.push(message)
    },
    closed() {
      closed = true
      handlers?.closed()
    },
  })
  launch.then(() => decided.resolve(), () => decided.resolve())

  return {
    decided: decided.promise,
    async take(taker) {
      if (taking || abort.signal.aborted) throw new Error('background_prelaunch_unavailable')
      taking = true
      const connection = await launch
      for (const [event, at] of milestones.splice(0)) taker.progress?.(event, at)
      if (closed || abort.signal.aborted) {
        connection.close()
        throw new Error('background_prelaunch_disconnected')
      }
      handlers = taker
      for (const message of messages.splice(0)) void taker.receive(message)
      return connection
    },
    dispose() {
      if (handlers) return
      abort.abort()
      decided.resolve()
      launch.then((connection) => connection.close(), () => {})
    },
  }
}
