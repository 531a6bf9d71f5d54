import type { HostLink } from '../hostLink.ts'

/** Credentials from the environment that the application was started with; the brain's own holds none. */
export const client = ({ peer }: HostLink) => ({
  env: {
    detect: () => peer.call('host.env.detect'),
    read: async (name: string) => await peer.call('host.env.read', { name }) ?? undefined,
  },
})
