/*
 * Lets the owner show its folder or file picker, with the longer picking timeout because a person
 * has to answer. The options are optional and go out as they came.
 */
import { cancellable, type Given, type HostLink, PICK_TIMEOUT_MS } from '../hostLink.ts'

export const client = ({ peer }: HostLink) => ({
  pickFolder: (signal?: AbortSignal, options?: Given<'host.pickFolder'>) =>
    cancellable(signal, () => peer.call('host.pickFolder', options, { timeoutMs: PICK_TIMEOUT_MS })),
  pickFile: (signal?: AbortSignal, options?: Given<'host.pickFile'>) =>
    cancellable(signal, () => peer.call('host.pickFile', options, { timeoutMs: PICK_TIMEOUT_MS })),
})
