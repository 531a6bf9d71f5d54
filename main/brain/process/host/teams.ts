/*
 * Picks, reads and saves team files through the owner. These three share one wrapper, which stops
 * waiting when the signal aborts and sends the owner a separate cancel call, because the request
 * itself is never given the signal.
 */
import { cancellable, type Given, type HostLink, PICK_TIMEOUT_MS } from '../hostLink.ts'

export const client = ({ peer, logger }: HostLink) => {
  /** Who gives up also closes the owner's dialog. */
  const request = async <Result>(signal: AbortSignal | undefined, call: () => Promise<Result>): Promise<Result> => {
    const cancel = (): void => {
      peer.call('host.teams.cancel').catch(() => logger.warn('Team file cancellation unavailable'))
    }
    // A signal that has already aborted fires no event. `cancellable` then throws before the
    // request is sent, so there is nothing to cancel.
    signal?.addEventListener('abort', cancel, { once: true })
    try {
      return await cancellable(signal, call)
    } finally {
      // A signal may outlive its request; aborting it later would otherwise send a cancel, which
      // names no request, while another one is open.
      signal?.removeEventListener('abort', cancel)
    }
  }
  return {
    teams: {
      pickFile: (signal?: AbortSignal) =>
        request(signal, () => peer.call('host.teams.pickFile', undefined, { timeoutMs: PICK_TIMEOUT_MS })),
      read: (file: string, signal?: AbortSignal) => request(signal, () => peer.call('host.teams.read', { file })),
      save: (team: Given<'host.teams.save'>, signal?: AbortSignal) =>
        request(signal, () => peer.call('host.teams.save', team, { timeoutMs: PICK_TIMEOUT_MS })),
      cancel: async () => {
        await peer.call('host.teams.cancel')
      },
    },
  }
}
