import type { HostLink } from '../hostLink.ts'

export const client = ({ peer }: HostLink) => ({
  /** Without an address, updates come the way that the system says. */
  updateProxy: async (url: string | null) => {
    await peer.call('host.updates.proxy', { url })
  },
})
