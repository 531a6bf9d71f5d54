/*
 * Has the owner open or reveal a path, or open an external address. Each call waits for the owner
 * but gives no result, and failures reach the caller as rejections.
 */
import { cancellable, type Given, type HostLink } from '../hostLink.ts'

export const client = ({ peer }: HostLink) => ({
  openPath: async (request: Given<'host.openPath'>, signal?: AbortSignal) => {
    await cancellable(signal, () => peer.call('host.openPath', request))
  },
  revealPath: async (request: Given<'host.revealPath'>, signal?: AbortSignal) => {
    await cancellable(signal, () => peer.call('host.revealPath', request))
  },
  openExternal: async (url: string, signal?: AbortSignal) => {
    await cancellable(signal, () => peer.call('host.openExternal', { url }))
  },
})
