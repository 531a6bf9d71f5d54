/*
 * Passes a notice to the owner, under the caller's signal.
 */
import { cancellable, type Given, type HostLink } from '../hostLink.ts'

export const client = ({ peer }: HostLink) => ({
  notify: (notice: Given<'host.notify'>, signal?: AbortSignal) => cancellable(signal, () => peer.call('host.notify', notice)),
})
