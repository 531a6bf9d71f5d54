import { cancellable, type Given, type HostLink } from '../hostLink.ts'

/** Longer than the owner lets its dialog stay open. */
const CONFIRM_MS = 310_000

export const client = ({ peer }: HostLink) => ({
  connectors: {
    confirm: (request: Given<'host.connectors.confirm'>, signal?: AbortSignal) =>
      cancellable(signal, () => peer.call('host.connectors.confirm', request, { timeoutMs: CONFIRM_MS })),
  },
})
