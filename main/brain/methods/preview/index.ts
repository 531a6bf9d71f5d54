import type { PreviewFile } from '#contract/files/preview.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { readAttachment } from '../../engine/attachments.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'preview.read': async ({ attachmentId, messageId }) => {
    const shown = brain.store.messages.get(messageId)?.attachments?.some(({ id }) => id === attachmentId)
    if (!shown) throw new RpcError(RpcErrorCodes.attachmentInvalid, 'attachment_unavailable')
    const { metadata: { mimeType }, bytes } = await readAttachment(brain, attachmentId)
    const kind = kindOf(mimeType)
    if (!kind) throw new RpcError(RpcErrorCodes.attachmentInvalid, 'preview_unsupported')
    const content = await bytes()
    return { kind, mimeType, size: content.length, data: content.toString('base64') }
  },
}))

function kindOf(mimeType: string): PreviewFile['kind'] | undefined {
  if (mimeType === 'image/svg+xml') return 'svg'
  return mimeType.startsWith('video/') ? 'video' : mimeType.startsWith('audio/') ? 'audio' : undefined
}
