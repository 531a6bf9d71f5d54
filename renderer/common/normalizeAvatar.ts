/*
 * Checks an image file, decodes it under a time limit, and draws its central square onto a 192 by
 * 192 canvas whose PNG data URL is the result. Failed checks throw short codes as messages.
 */
import { AvatarImageSchema } from '#contract/common/avatar.ts'

import { waitRpc } from '../base/waitRpc.ts'

const TYPES: ReadonlySet<string> = new Set(['image/png', 'image/jpeg', 'image/webp'])
const MAX_BYTES = 8 * 1024 * 1024
const MAX_SIDE = 8192
const MAX_PIXELS = 4096 * 4096
const LIMIT_MS = 20_000
const SIZE = 192

export const avatarFileTypes = [...TYPES].join(',')

/** Makes the one form of a picture in which avatars are kept: its middle, small and square. */
export async function normalizeAvatar(file: Blob, signal: AbortSignal): Promise<string> {
  if (!TYPES.has(file.type) || file.size === 0 || file.size > MAX_BYTES) throw new Error('avatar_image_invalid')
  const over = AbortSignal.any([signal, AbortSignal.timeout(LIMIT_MS)])
  over.throwIfAborted()
  const bitmap = await decoded(file, over)
  const canvas = document.createElement('canvas')
  try {
    const { width, height } = bitmap
    // Both limits are needed: 8192 by 8192 passes the first but has four times the pixels allowed.
    if (Math.max(width, height) > MAX_SIDE || width * height > MAX_PIXELS) throw new Error('avatar_image_dimensions')
    canvas.width = canvas.height = SIZE
    const context = canvas.getContext('2d')
    if (!context) throw new Error('avatar_canvas_unavailable')
    const side = Math.min(width, height)
    context.imageSmoothingQuality = 'high'
    // For 900 by 300 the side is 300 and the source starts at x 300, y 0.
    context.drawImage(bitmap, (width - side) / 2, (height - side) / 2, side, side, 0, 0, SIZE, SIZE)
    return AvatarImageSchema.parse(canvas.toDataURL('image/png'))
  } finally {
    // Large pictures should not wait for the garbage collector.
    canvas.width = canvas.height = 0
    bitmap.close()
  }
}

async function decoded(file: Blob, signal: AbortSignal): Promise<ImageBitmap> {
  const decoding = createImageBitmap(file)
  try {
    return await waitRpc(() => decoding, signal)
  } catch (error) {
    // Decoding cannot be cancelled, so a bitmap that arrives after the abort is closed here, and a
    // late rejection is swallowed.
    decoding.then((late) => late.close(), () => {})
    throw error
  }
}
