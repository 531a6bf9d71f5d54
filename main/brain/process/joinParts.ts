import { isRequestPart, type RequestPart } from '#contract/brain/requestPart.ts'
import type { RpcPort } from '#contract/rpc/port.ts'

/** A port on which long requests, which the owner hands on in pieces, come whole. */
export function joinParts(port: RpcPort): RpcPort {
  const begun = new Map<string, { method: string; pieces: string[] }>()

  /** The request, when this was its last piece. */
  const join = ({ id, method, text, end }: RequestPart): object | undefined => {
    if (method !== undefined) begun.set(id, { method, pieces: [] })
    const request = begun.get(id)
    // Begun with a brain that has ended since.
    if (!request) return undefined
    request.pieces.push(text)
    if (end) begun.delete(id)
    return end === 'whole' ? { jsonrpc: '2.0', id, method: request.method, params: JSON.parse(request.pieces.join('')) } : undefined
  }

  return {
    ...port,
    onMessage: (listener) =>
      port.onMessage((message) => {
        const whole = isRequestPart(message) ? join(message) : message
        if (whole) listener(whole)
      }),
  }
}
