/** What the page's half asks of the privileged one; each answer carries the request's id. */
export type BridgeQuestion =
  | { ask: 'background'; method: string; params?: unknown }
  | { ask: 'updates'; action: unknown }
  | { ask: 'system-proxy' }
  | { ask: 'export-logs' }

export type BridgeAnswer = { ok: true; result: unknown } | { ok: false; message: string }

/** Messages of the window to itself, by which its two halves talk. Ports come with their message. */
export type BridgeMessage =
  | { type: 'veskbot:question'; id: string; question: BridgeQuestion }
  | { type: 'veskbot:answer'; id: string; answer: BridgeAnswer }
  | { type: 'veskbot:port-request' }
  | { type: 'veskbot:port'; scheduled: boolean }
  | { type: 'veskbot:browser-frames'; botId: string; groupId?: string }
  | { type: 'veskbot:updates-state'; state: unknown }
  /** Read by the page itself. */
  | { type: 'veskbot:status'; envelope: unknown }

export function postToSelf(message: BridgeMessage, port?: MessagePort): void {
  window.postMessage(message, '*', port ? [port] : [])
}

/**
 * Hears the messages of one type that this window sent itself, and no frame's. They come from scripts of the page as
 * well, so their fields are only as good as what the listener makes of them.
 */
export function onOwnMessage<Type extends BridgeMessage['type']>(
  type: Type,
  listener: (message: Partial<Extract<BridgeMessage, { type: Type }>>, port: MessagePort | undefined) => void,
): () => void {
  const receive = (event: MessageEvent<unknown>): void => {
    const { data } = event
    if (event.source === window && isOfType(data, type)) listener(data, event.ports[0])
  }
  window.addEventListener('message', receive)
  return () => window.removeEventListener('message', receive)
}

function isOfType<Type extends BridgeMessage['type']>(data: unknown, type: Type): data is Partial<Extract<BridgeMessage, { type: Type }>> {
  return typeof data === 'object' && data !== null && 'type' in data && data.type === type
}
