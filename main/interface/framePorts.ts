import { BrowserFrameAckSchema, type BrowserFrameMessage, browserProfileKey } from '#contract/browser/frames.ts'
import { BROWSER_FRAMES_CHANNEL } from '#contract/desktop/channels.ts'
import { Emitter, type Event } from '#platform/base/event.ts'
import type { Shell, ShellPort, ShellWindow } from '#platform/shell/api.ts'

export interface BrowserFrameAck {
  botId: string
  seq: number
  groupId?: string
}

/** Carries the live pictures of Bots' browsers to the page, each browser's through a port of its own. */
export interface WindowFramePorts {
  /** False when the page can't be reached. */
  send(message: BrowserFrameMessage): boolean
  /** The page has drawn a picture. */
  readonly onAck: Event<BrowserFrameAck>
  /** Closes every port; the next picture opens another. */
  reset(): void
  dispose(): void
}

export function createWindowFramePorts(
  createChannel: Shell['createChannel'],
  window: Pick<ShellWindow, 'destroyed' | 'send' | 'onNavigated'>,
): WindowFramePorts {
  const ports = new Map<string, ShellPort>()
  const acks = new Emitter<BrowserFrameAck>()

  function open(key: string, { botId, groupId }: BrowserFrameMessage): ShellPort {
    const [own, pages] = createChannel()
    const scope = { botId, ...(groupId !== undefined && { groupId }) }
    ports.set(key, own)
    own.onMessage((message) => {
      const ack = BrowserFrameAckSchema.safeParse(message).data
      if (ack && ack.groupId === groupId && ports.get(key) === own) acks.fire({ ...scope, seq: ack.seq })
    })
    own.onClose(() => {
      if (ports.get(key) === own) ports.delete(key)
    })
    own.start()
    window.send(BROWSER_FRAMES_CHANNEL, scope, pages)
    return own
  }

  function close(key: string): void {
    const port = ports.get(key)
    ports.delete(key)
    port?.close()
  }

  const reset = (): void => [...ports.keys()].forEach(close)
  const forgetNavigation = window.onNavigated(reset)

  return {
    send(message) {
      const key = browserProfileKey(message.botId, message.groupId)
      const ends = message.type === 'end'
      let port = ports.get(key)
      if (!port && ends) return true
      if (!port && window.destroyed) return false
      try {
        port ??= open(key, message)
        port.post(message)
      } catch {
        close(key)
        return ends
      }
      if (ends) close(key)
      return true
    },
    onAck: acks.event,
    reset,
    dispose() {
      forgetNavigation()
      reset()
      acks.clear()
    },
  }
}
