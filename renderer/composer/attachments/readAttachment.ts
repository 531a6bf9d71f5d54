/*
 * Turns a chosen file into checked attachment input, or into the text key of the reason for
 * refusing it. The checks run from cheap to costly: type by extension, image support, size, and
 * then reading and encoding, so a file over its limit is never loaded.
 */
import { type AttachmentInput, AttachmentInputSchema } from '#contract/attachments/attachment.ts'
import { extensionOf, fileMime } from '#contract/attachments/fileTypes.ts'
import { FILE_LIMIT, IMAGE_LIMIT } from '#contract/attachments/limits.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { toBase64 } from '../../common/base64.ts'

const IMAGES: Readonly<Partial<Record<string, string>>> = { png: 'image/png', jpg: 'image/jpeg', jpeg: 'image/jpeg', webp: 'image/webp', gif: 'image/gif' }

/** The file as a message carries it, or why it can't go with one. */
export async function readAttachment(file: File, acceptsImages: () => boolean): Promise<{ input: AttachmentInput } | { issue: TextKey }> {
  const { name, size } = file
  const image = IMAGES[extensionOf(name)]
  const mimeType = image ?? fileMime(name)
  if (!mimeType) return { issue: 'attachments.unsupported' }
  // Asked through a function, so the answer is the one that holds when this file's turn comes.
  if (image && !acceptsImages()) return { issue: 'attachments.imageUnsupported' }
  if (size > (image ? IMAGE_LIMIT : FILE_LIMIT)) return { issue: image ? 'attachments.imageTooLarge' : 'attachments.fileTooLarge' }
  // A failed read becomes an issue too, so one unreadable file doesn't end the caller's loop.
  try {
    const input = AttachmentInputSchema.safeParse({ kind: image ? 'image' : 'file', name, mimeType, data: await toBase64(file) })
    return input.success ? { input: input.data } : { issue: 'attachments.invalid' }
  } catch {
    return { issue: 'attachments.readFailed' }
  }
}
