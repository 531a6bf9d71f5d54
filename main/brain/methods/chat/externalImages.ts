/*
 * Decides whether an image address may be loaded, fetches it and returns the bytes as base64.
 * Status and load apply the same check, so a load does not depend on an earlier question. Running
 * loads are kept by requestId, which lets a separate call cancel one. Expected failures come back
 * as a status and not as an error.
 */
import { EXTERNAL_IMAGE_TYPES } from '#contract/chat/externalImages.ts'
import { ExecError } from '#platform/base/execError.ts'
import { imageType } from '#platform/files/imageType.ts'

import type { Brain } from '../../brain.ts'
import { services as networkOf } from '../../services/network/index.ts'
import { defineMethods } from '../handlers.ts'

/**
 * Ten mebibytes; webFetch reports a longer answer as truncated, and it is then not shown.
 */
const MAX_BYTES = 10 * 1024 * 1024

interface ShownImage {
  botId: string
  messageId: string
  url: string
}

/** Images on the web in what Bots write, of which each is fetched only when the person asks for it. */
export const externalImages = defineMethods((brain) => {
  // Holds just the loads under way; each entry is removed when its load ends, however it ends.
  const loading = new Map<string, AbortController>()
  return {
    'chat.externalImageStatus': (image) => ({ allowed: mayLoad(brain, image) }),
    'chat.loadExternalImage': async ({ requestId, ...image }, { signal }) => {
      if (!mayLoad(brain, image)) return { status: 'denied' }
      const request = new AbortController()
      loading.set(requestId, request)
      try {
        // Stops at whichever comes first: the call itself ends, the person cancels, or the brain
        // stops. The await keeps the entry in the map until the load is over; without it, finally
        // would remove it at once and a cancel would find nothing.
        return await load(brain, image.url, AbortSignal.any([signal, request.signal, brain.stopping]))
      } finally {
        loading.delete(requestId)
      }
    },
    'chat.cancelExternalImage': ({ requestId }) => {
      // A load that has already ended is no longer in the map, and cancelling it does nothing.
      loading.get(requestId)?.abort()
      return { ok: true }
    },
  }
})

/** The Bot wrote this address itself, and may go to the web. */
function mayLoad({ store }: Brain, { botId, messageId, url }: ShownImage): boolean {
  const message = store.messages.get(messageId)
  // Markdown may write an address as '?a=1&amp;amp;b=2', while the request has '?a=1&b=2', so the
  // text is decoded before comparing.
  if (message?.role !== 'assistant' || !message.content.replaceAll('&amp;', '&').includes(url)) return false
  // A message that names no Bot counts as written by the Bot of its conversation.
  const author = message.botId ?? store.topics.get(message.conversationId)?.botId
  // Only 'never' forbids; a Bot without a setting for the web may load.
  return author === botId && store.bots.get(botId)?.permissionOverrides?.web !== 'never'
}

async function load(brain: Brain, url: string, signal: AbortSignal) {
  const network = networkOf(brain)
  // Waits for the network settings, since the proxy setting is read from them below. It stands
  // before the try, so a failure here is thrown and not reported as a status.
  await network.ready()
  try {
    const { webFetch } = await import('#platform/web/webFetch.ts')
    const accept = EXTERNAL_IMAGE_TYPES.join(',')
    const { bytes, truncated } = await webFetch(url, { signal, accept, maxBytes: MAX_BYTES, usesProxy: network.config().enabled })
    // Checked before the type, because the start of a cut-off image still looks like an image.
    if (truncated) return { status: 'too_large' } as const
    // Judged by the bytes; the content type that the server claims is not used.
    const mimeType = imageType(bytes)
    if (!mimeType) return { status: 'not_image' } as const
    return { status: 'loaded', image: { mimeType, data: bytes.toString('base64') } } as const
  } catch (error) {
    // A cancelled fetch ends here too and is reported as 'network'. Errors of other kinds are
    // unexpected and go on to the caller.
    if (error instanceof ExecError) return { status: 'network' } as const
    throw error
  }
}
