/*
 * Passes work on attachments from the brain to the owner over the peer. The thumbnail calls hand
 * their signal to the peer, while the conversions look at theirs only before they start.
 */
import type { Given, HostLink } from '../hostLink.ts'

export const client = ({ peer }: HostLink) => ({
  attachments: {
    /** A conversion that has begun goes on: it can't be given up half-way. */
    image: async (image: Given<'host.attachments.image'>, signal?: AbortSignal) => {
      // In an async function this throw becomes a rejection, so callers meet an early abort the
      // same way as a failed call.
      signal?.throwIfAborted()
      return peer.call('host.attachments.image', image)
    },
    pdf: async (document: Given<'host.attachments.pdf'>, signal?: AbortSignal) => {
      signal?.throwIfAborted()
      return peer.call('host.attachments.pdf', document)
    },
    thumbnail: (file: Given<'host.attachments.thumbnail'>, signal?: AbortSignal) => peer.call('host.attachments.thumbnail', file, { signal }),
    stepThumbnail: (file: Given<'host.attachments.stepThumbnail'>, signal?: AbortSignal) =>
      peer.call('host.attachments.stepThumbnail', file, { signal }),
    changeThumbnail: (file: Given<'host.attachments.changeThumbnail'>, signal?: AbortSignal) =>
      peer.call('host.attachments.changeThumbnail', file, { signal }),
    // Takes no signal, and resolves without the owner's result.
    open: async (file: Given<'host.attachments.open'>) => {
      await peer.call('host.attachments.open', file)
    },
  },
})
