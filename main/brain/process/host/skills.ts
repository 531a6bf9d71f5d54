/*
 * Asks the owner for skill files: an abort during a pick only ends the wait here, while `takeDrop`
 * hands its signal to the peer.
 */
import { cancellable, type HostLink, PICK_TIMEOUT_MS } from '../hostLink.ts'

export const client = ({ peer }: HostLink) => ({
  skills: {
    pickFile: (signal?: AbortSignal) =>
      cancellable(signal, () => peer.call('host.skills.pickFile', undefined, { timeoutMs: PICK_TIMEOUT_MS })),
    takeDrop: (dropId: string, signal?: AbortSignal) => peer.call('host.skills.takeDrop', { dropId }, { signal }),
  },
})
