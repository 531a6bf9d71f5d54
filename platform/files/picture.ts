import type { Sharp, SharpOptions } from 'sharp'

import type { ImageType } from './imageType.ts'

export interface Picture {
  readonly mediaType: ImageType
  readonly bytes: Buffer
}

/** Models see no more of a larger one. */
const LONGEST_EDGE = 2000
/** Some refuse a longer one. */
const MAX_EDGE = 8000
/** A small file can hold a picture that fills the memory. */
const MAX_PIXELS = 150_000_000
const MAX_SECONDS = 10

/** The picture as models take it; nothing for what can't be read as one, since they would refuse all that comes with it. */
export async function pictureForModels(bytes: Buffer, mediaType: ImageType, maxBytes: number): Promise<Picture | undefined> {
  if (bytes.length > maxBytes) return scalePicture(bytes, maxBytes)
  const { default: sharp } = await import('sharp')
  const size = await sharp(bytes, { limitInputPixels: MAX_PIXELS }).metadata().catch(() => undefined)
  if (size && Math.max(size.width, size.height) > MAX_EDGE) return scalePicture(bytes, maxBytes)
  const isWhole = await convert(bytes, (image) => image.resize(1, 1).raw())
  return isWhole && { mediaType, bytes }
}

/** The same picture in at most so many bytes; nothing for what can't be read as one. */
export async function scalePicture(bytes: Buffer, maxBytes: number): Promise<Picture | undefined> {
  for (let edge = LONGEST_EDGE; edge >= 250; edge /= 2) {
    const scaled = await convert(bytes, (image) => image.autoOrient().resize(edge, edge, { fit: 'inside', withoutEnlargement: true }).flatten({ background: '#fff' }).jpeg({ quality: 85 }))
    if (!scaled || scaled.length <= maxBytes) return scaled && { mediaType: 'image/jpeg', bytes: scaled }
  }
  return undefined
}

/** The first picture of a GIF. */
export async function toPng(bytes: Buffer): Promise<Picture | undefined> {
  const png = await convert(bytes, (image) => image.png())
  return png && { mediaType: 'image/png', bytes: png }
}

/** On threads of the library's own. */
async function convert(bytes: Buffer, how: (image: Sharp) => Sharp): Promise<Buffer | undefined> {
  // Most conversations show no picture that needs this.
  const { default: sharp } = await import('sharp')
  const options: SharpOptions = { limitInputPixels: MAX_PIXELS, sequentialRead: true }
  return how(sharp(bytes, options)).timeout({ seconds: MAX_SECONDS }).toBuffer().catch(() => undefined)
}
