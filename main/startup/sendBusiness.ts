import { randomUUID } from 'node:crypto'

import { requestSchema } from '#contract/rpc/frames.ts'

import type { FramedSocket } from './framedSocket.ts'

/** Small enough to be read between two answers to others. */
const PART_LENGTH = 512 * 1024

/** Sends a business message; a long request goes in pieces, between which others get through. */
export function sendBusiness(wire: FramedSocket, message: unknown): void {
  const request = requestSchema.safeParse(message).data
  const text = request?.id === undefined ? '' : JSON.stringify(request.params) ?? ''
  if (request?.id === undefined || text.length <= PART_LENGTH) return wire.send({ kind: 'business', message })
  void sendParts(wire, { id: request.id, method: request.method }, text)
}

async function sendParts(wire: FramedSocket, request: { id: string | number | null; method: string }, text: string): Promise<void> {
  const transfer = randomUUID()
  try {
    for (let start = 0; start < text.length; start += PART_LENGTH) {
      const end = start + PART_LENGTH
      await wire.sendAsync({
        kind: 'business-part',
        transfer,
        ...(start === 0 && { request }),
        text: text.slice(start, end),
        last: end >= text.length,
      })
    }
  } catch {
    // Who asked learns of the loss as of any other.
    wire.close()
  }
}
