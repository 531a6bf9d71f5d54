/*
 * Turns one version of a picture into what a page can show: a thumbnail, or the state that says
 * why there is none. The host draws the thumbnail from a temporary file in the Bot's folder, which
 * is gone again when the function returns.
 */
import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'

import type { ChangesImageSide } from '#contract/changes/diff.ts'
import { IMAGE_LIMIT } from '#contract/attachments/limits.ts'
import { writePrivateFile } from '#platform/base/privateFile.ts'
import { imageType } from '#platform/files/imageType.ts'

import type { Brain } from '../../brain.ts'

const endings = { 'image/png': 'png', 'image/jpeg': 'jpg', 'image/gif': 'gif', 'image/webp': 'webp' } as const

/** One version of a picture, small enough to be shown beside the other. */
export async function pictureSide(brain: Brain, botId: string | undefined, bytes: Buffer | undefined, signal: AbortSignal): Promise<ChangesImageSide> {
  if (!bytes || botId === undefined) return { state: 'missing' }
  if (bytes.length > IMAGE_LIMIT) return { state: 'too_large', bytes: bytes.length }
  const mimeType = imageType(bytes)
  if (!mimeType) return { state: 'unsupported' }
  // The program that draws it takes a file of the Bot, by its name.
  const file = `${randomUUID()}.${endings[mimeType]}`
  const path = join(brain.dataDir, 'bots', botId, 'changes', 'previews', file)
  try {
    await writePrivateFile(path, bytes)
    const thumbnail = await brain.host.attachments.changeThumbnail({ botId, file }, signal)
    return { state: 'ok', mimeType, bytes: bytes.length, width: null, height: null, thumbnail }
  } catch {
    // An abort reaches the caller as an error; a failure to write or draw without one becomes an
    // ordinary unsupported answer.
    signal.throwIfAborted()
    return { state: 'unsupported' }
  } finally {
    // Runs after success, failure and abort alike. With force it doesn't fail where the write left
    // no file.
    await rm(path, { force: true })
  }
}
