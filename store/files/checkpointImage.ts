import * as z from 'zod'

import { DigestSchema } from '#contract/common/digest.ts'

const MAX_BYTES = 100 * 1024 * 1024

const version = { hash: DigestSchema, mode: z.int().min(0).max(0o777) }
const bytes = z.int().min(0).max(MAX_BYTES)

/** A file as it was at one moment. Its content lies outside the database, in the blob of that name. */
const CheckpointImageSchema = z.strictObject({
  ...version,
  bytes,
  blob: DigestSchema,
  /** Other versions that the run had prepared for the file, known only by their digests. */
  alternatives: z
    .array(z.strictObject({ ...version, bytes: bytes.optional() }))
    .max(100)
    .optional(),
})
export type CheckpointImage = z.infer<typeof CheckpointImageSchema>

/** A file before and after a run changed it; null where it didn't exist or wasn't kept. */
export const CheckpointImagesSchema = z.strictObject({
  before: CheckpointImageSchema.nullable(),
  after: CheckpointImageSchema.nullable(),
})
export type CheckpointImages = z.infer<typeof CheckpointImagesSchema>

/** The bytes that these images take, each blob counted once. */
export function bytesOfImages(images: Iterable<CheckpointImages>): number {
  const sizes = new Map<string, number>()
  for (const { before, after } of images) {
    for (const image of [before, after]) {
      if (image) sizes.set(image.blob, Math.max(image.bytes, sizes.get(image.blob) ?? 0))
    }
  }
  return [...sizes.values()].reduce((sum, size) => sum + size, 0)
}
