/*
 * Answers the host's attachment calls: converting images and PDFs, drawing thumbnails and opening
 * a file. Stored files are named by bot and file, and storedFile turns these into a path before
 * anything is read or opened. A conversion is refused while another runs, whereas thumbnails queue
 * up, and neither kind waits for the other.
 */
import { readFile, stat } from 'node:fs/promises'

import type { ThumbnailContent } from '#contract/attachments/attachment.ts'
import { IMAGE_LIMIT } from '#contract/attachments/limits.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'

import { answerHost, defineHostService, type Host } from '../host.ts'
import { convert } from './converter.ts'
import { invalidAttachment, storedFile } from './storedFile.ts'

interface StoredFile {
  readonly botId: string
  readonly file: string
}

/** One conversion at a time, whichever brain asks; thumbnails wait for each other. */
const conversions = defineHostService((host) => {
  const thumbnails = createSerialQueue()
  let busy = false
  return {
    async exclusive<Result>(work: () => Promise<Result>): Promise<Result> {
      // Checked and set without an await in between, so two calls can't both get in. A refused
      // caller has to ask again.
      if (busy || host.closing.aborted) throw new RpcError(RpcErrorCodes.attachmentConversion, 'attachment_conversion_busy')
      busy = true
      try {
        return await work()
      } finally {
        // Also reached after an error, or every later conversion would be refused.
        busy = false
      }
    },
    thumbnail: (path: string) => thumbnails(() => drawThumbnail(host, path)),
  }
})

export const methods = answerHost<'attachments'>((host) => {
  const { dataDir, gui } = host
  const conversion = conversions(host)
  // Fixes the folder and returns the handler, so the three thumbnail methods differ only in where
  // they look.
  const thumbnailIn = (...folder: string[]) => async ({ botId, file }: StoredFile) => conversion.thumbnail(await storedFile(dataDir, botId, folder, file))
  return {
    'host.attachments.image': (params) => conversion.exclusive(() => convert({ kind: 'image', params }, host)),
    'host.attachments.pdf': (params) => conversion.exclusive(() => convert({ kind: 'pdf', params }, host)),
    'host.attachments.thumbnail': thumbnailIn('attachments'),
    'host.attachments.stepThumbnail': thumbnailIn('computer', 'screenshots'),
    'host.attachments.changeThumbnail': thumbnailIn('changes', 'previews'),
    'host.attachments.open': async ({ botId, file }) => {
      await gui('gui.openPath', { path: await storedFile(dataDir, botId, ['attachments'], file) })
      // Reached only when the gui call has succeeded, so a failed opening leaves no such line in
      // the log.
      host.logger.info(`audit host.attachments.open botId=${botId}`)
      return null
    },
  }
})

async function drawThumbnail(host: Host, path: string): Promise<ThumbnailContent> {
  // The size is checked before reading, so a file found over the limit is not loaded; one exactly
  // at it passes.
  if ((await stat(path)).size > IMAGE_LIMIT) throw invalidAttachment()
  const data = (await readFile(path)).toString('base64')
  // Whether it is a PNG is told by the end of the path, not by the content.
  return convert({ kind: 'thumbnail', params: { data, png: path.endsWith('.png') } }, host)
}
