/*
 * Asks the owner to set whether the application opens at login.
 */
import type { HostLink } from '../hostLink.ts'

export const client = ({ peer }: HostLink) => ({
  setLoginItem: async (openAtLogin: boolean) => {
    await peer.call('host.setLoginItem', { openAtLogin })
  },
})
