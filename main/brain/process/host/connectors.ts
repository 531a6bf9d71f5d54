import { cancellable, type Given, type HostLink, PICK_TIMEOUT_MS } from '../hostLink.ts'

/** Longer than the owner lets its dialog stay open. */
const CONFIRM_MS = 310_000
/** A package may hold thousands of files, and its archive has to be unpacked first. */
const PICK_MS = PICK_TIMEOUT_MS + 125 * 60_000
const READ_MS = 125 * 60_000
const ADOPT_MS = 60_000

export const client = ({ peer }: HostLink) => ({
  connectors: {
    confirm: (request: Given<'host.connectors.confirm'>, signal?: AbortSignal) =>
      cancellable(signal, () => peer.call('host.connectors.confirm', request, { timeoutMs: CONFIRM_MS })),
    pick: (request: Given<'host.connectors.pick'>) => peer.call('host.connectors.pick', request, { timeoutMs: PICK_MS }),
    adopt: (request: Given<'host.connectors.adopt'>) => peer.call('host.connectors.adopt', request, { timeoutMs: ADOPT_MS }),
    read: (request: Given<'host.connectors.read'>) => peer.call('host.connectors.read', request, { timeoutMs: READ_MS }),
    async materialize(request: Given<'host.connectors.materialize'>): Promise<void> {
      await peer.call('host.connectors.materialize', request, { timeoutMs: READ_MS })
    },
    async release(request: Given<'host.connectors.release'>): Promise<void> {
      await peer.call('host.connectors.release', request)
    },
  },
})
