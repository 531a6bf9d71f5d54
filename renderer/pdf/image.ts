/*
 * Scales images down and encodes them as base64, either for a model or as thumbnails. Both ways
 * decode through draw, which limits the longer edge, and then encode the canvas until the result
 * suits its limit in bytes.
 */
import type { ImageContent, ThumbnailContent } from '#contract/attachments/attachment.ts'
import { IMAGE_LIMIT, THUMBNAIL_BYTES } from '#contract/attachments/limits.ts'

import { fromBase64, toBase64 } from '../common/base64.ts'

/** More than any model looks at. */
export const MAX_EDGE = 1600
/**
 * Counted in width times height: 8000 by 5000 just passes, one more row does not.
 */
export const MAX_PIXELS = 40_000_000
const THUMBNAIL_EDGE = 320
const THUMBNAIL_QUALITIES = [0.82, 0.7, 0.55]

export async function convertImage({ data, mimeType }: ImageContent): Promise<{ image: ImageContent; width: number; height: number }> {
  const canvas = await draw(new Blob([fromBase64(data)], { type: mimeType }), MAX_EDGE)
  const png = await encode(canvas, 'image/png')
  // PNG loses nothing and is preferred; JPEG is taken only when the PNG is over the limit.
  const image = png.size > IMAGE_LIMIT ? await encode(canvas, 'image/jpeg', 0.9) : png
  return { image: await content(image), width: canvas.width, height: canvas.height }
}

export async function drawThumbnail({ data, png }: { data: string; png: boolean }): Promise<ThumbnailContent> {
  const canvas = await draw(new Blob([fromBase64(data)]), THUMBNAIL_EDGE)
  if (png) {
    const blob = await encode(canvas, 'image/png')
    if (blob.size <= THUMBNAIL_BYTES) return { type: 'image', mimeType: 'image/png', data: await toBase64(blob) }
  }
  // Also reached by a PNG that came out too large. The qualities go down, so the first that fits
  // is the best of them.
  for (const quality of THUMBNAIL_QUALITIES) {
    const blob = await encode(canvas, 'image/jpeg', quality)
    if (blob.size <= THUMBNAIL_BYTES) return { type: 'image', mimeType: 'image/jpeg', data: await toBase64(blob) }
  }
  throw new Error('Thumbnail too large')
}

export async function content(blob: Blob): Promise<ImageContent> {
  // The type comes from the blob itself, as a browser may encode PNG when it can't write the type
  // asked for.
  return { type: 'image', mimeType: blob.type === 'image/jpeg' ? 'image/jpeg' : 'image/png', data: await toBase64(blob) }
}

export function fitted(width: number, height: number, scale: number): { width: number; height: number } {
  // A side never becomes zero: 4000 by 1 at 0.08 gives 320 by 1.
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** Never enlarged. */
async function draw(blob: Blob, maxEdge: number): Promise<OffscreenCanvas> {
  const bitmap = await createImageBitmap(blob)
  try {
    if (bitmap.width * bitmap.height > MAX_PIXELS) throw new Error('Image too large')
    // 3200 by 1000 with an edge of 1600 becomes 1600 by 500, while 200 by 100 stays as it is.
    const { width, height } = fitted(bitmap.width, bitmap.height, Math.min(1, maxEdge / Math.max(bitmap.width, bitmap.height)))
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('2d')
    if (!context) throw new Error('No canvas')
    context.imageSmoothingQuality = 'high'
    context.drawImage(bitmap, 0, 0, width, height)
    return canvas
  } finally {
    // Gives the decoded pixels back also when the image was refused.
    bitmap.close()
  }
}

const encode = (canvas: OffscreenCanvas, type: string, quality?: number): Promise<Blob> => canvas.convertToBlob({ type, ...(quality !== undefined && { quality }) })
