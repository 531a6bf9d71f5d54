import { join } from 'node:path'

import { ImageContentSchema, type ImageContent } from '#contract/attachments/attachment.ts'
import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { readAttachment } from '../../engine/attachments.ts'
import { runs as runsOf } from '../../engine/runs.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const runs = runsOf(brain)

  /** The text so far of a reply that is being written: the page adds only what comes after this answer. */
  const withLiveText = (message: Message): Message => {
    const content = message.status === 'streaming' && message.runId ? runs.liveText(message.runId) : undefined
    return content === undefined ? message : { ...message, content }
  }
  return {
    'chat.send': (message) => runs.send(message),
    'chat.history': ({ botId, topicId, before, limit }) => {
      const topic = topicId === undefined && botId !== undefined ? store.topics.currentDmIfPresent(botId) : undefined
      const id = topicId ?? topic?.id
      return id === undefined ? [] : store.messages.list(id, { before, limit }).map(withLiveText)
    },
    'chat.attachment': ({ id }) => readImage(brain, id),
    // The page scales what it gets.
    'chat.attachmentPreview': ({ id }) => readImage(brain, id),
    'chat.openAttachment': async ({ id }, { signal }) => {
      const { file } = await readAttachment(brain, id)
      await brain.host.openPath({ path: file, allowedRoots: [join(brain.dataDir, 'bots')] }, signal)
      return { ok: true }
    },
    'chat.revealAttachment': async ({ id }, { signal }) => {
      const { file } = await readAttachment(brain, id)
      await brain.host.revealPath({ path: file, allowedRoots: [join(brain.dataDir, 'bots')] }, signal)
      return { ok: true }
    },
    'chat.abort': ({ runId }) => {
      runs.abort(runId)
      return { ok: true }
    },
  }
})

async function readImage(brain: Brain, id: string): Promise<ImageContent> {
  const { metadata, bytes } = await readAttachment(brain, id)
  if (metadata.kind !== 'image') throw new RpcError(RpcErrorCodes.attachmentInvalid, 'attachment_no_image')
  const { mimeType } = metadata
  return ImageContentSchema.parse({ type: 'image', mimeType, data: (await bytes()).toString('base64') })
}
