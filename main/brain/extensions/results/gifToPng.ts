import { untilAborted } from '#platform/base/wait.ts'
import { toPng } from '#platform/files/picture.ts'
import type { ImagePart } from '#platform/models/message.ts'

/** Nobody waits for another's picture. */
let isConverting = false

/** The picture in a form that every model reads; nothing when that can't be had in time, as also while another one is converted. */
export async function gifToPng({ data }: ImagePart, signal: AbortSignal, deadline: AbortSignal): Promise<ImagePart | undefined> {
  signal.throwIfAborted()
  if (isConverting) return undefined
  isConverting = true
  const converting = toPng(Buffer.from(data, 'base64')).finally(() => (isConverting = false))
  const png = await untilAborted(converting, AbortSignal.any([signal, deadline])).catch(() => undefined)
  signal.throwIfAborted()
  return png && { type: 'image', mediaType: png.mediaType, data: png.bytes.toString('base64') }
}
