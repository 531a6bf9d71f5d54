/*
 * Asks the owner to find, trash and open notes. Opening goes both ways: `openNote` files its
 * `confirm` under the request's id and calls the owner, who calls back with that id before the
 * note opens.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { cancellable, type Given, type HostLink } from '../hostLink.ts'

const TIMEOUT_MS = 25_000
const MAX_PENDING = 8
const CONFIRMATION_MS = 30_000

export const client = ({ peer }: HostLink) => {
  const pending = new Map<string, { confirm: () => Promise<void>; timer: NodeJS.Timeout }>()
  // Removing the entry is what makes a confirmation good for one use; a second call with the same
  // id finds nothing and is told that it expired.
  const take = (requestId: string): (() => Promise<void>) | undefined => {
    const request = pending.get(requestId)
    clearTimeout(request?.timer)
    pending.delete(requestId)
    return request?.confirm
  }
  peer.handle('host.knowledge.confirmOpen', async ({ requestId }) => {
    const confirm = take(requestId)
    if (!confirm) throw new RpcError(RpcErrorCodes.invalidParams, 'knowledge_open_expired')
    await confirm()
    return null
  })
  return {
    knowledge: {
      detect: (signal?: AbortSignal) => cancellable(signal, () => peer.call('host.knowledge.detect', undefined, { timeoutMs: TIMEOUT_MS })),
      trashNote: (request: Given<'host.knowledge.trashNote'>, signal?: AbortSignal) =>
        cancellable(signal, () => peer.call('host.knowledge.trashNote', request, { timeoutMs: TIMEOUT_MS })),
      /** `confirm` is asked once more when the owner is about to open the note; its failure keeps the note closed. */
      async openNote(request: Given<'host.knowledge.openNote'>, signal: AbortSignal | undefined, confirm: () => Promise<void>) {
        if (pending.size >= MAX_PENDING) throw new RpcError(RpcErrorCodes.busy, 'knowledge_open_busy')
        const { requestId } = request
        // The timer drops an entry that nobody confirmed, and is unreferenced so that it can't
        // keep the process alive.
        pending.set(requestId, { confirm, timer: setTimeout(take, CONFIRMATION_MS, requestId).unref() })
        try {
          return await cancellable(signal, () => peer.call('host.knowledge.openNote', request, { timeoutMs: TIMEOUT_MS }))
        } finally {
          // However the call ended, its place among the eight is free again and a late
          // confirmation is refused.
          take(requestId)
        }
      },
    },
  }
}
