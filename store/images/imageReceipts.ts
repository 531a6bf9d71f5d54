import { createHash } from 'node:crypto'
import nodePath, { posix, win32 } from 'node:path'

import * as z from 'zod'

import { recordedFact } from '#contract/chat/usage.ts'
import { IdSchema } from '#contract/common/id.ts'
import { AbsolutePathSchema } from '#contract/common/path.ts'
import type { WorkspaceSnapshot } from '#contract/execution/workspace.ts'

import { refuse } from '../base/errors.ts'
import { insertRow, now } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { type ImageArtifactReceipt, ImageArtifactReceiptSchema, type ImageArtifactTarget } from './imageArtifact.ts'
import { imageArtifactFingerprint } from './imageArtifactFingerprint.ts'

/** JSON of the Bot, the run that made the image, the image, and the path that it is saved at. */
const receiptKeySchema = z
  .string()
  .transform((text, context) => {
    try {
      const key: unknown = JSON.parse(text)
      return key
    } catch {
      context.addIssue('Invalid image receipt key')
      return z.NEVER
    }
  })
  .pipe(z.tuple([IdSchema, IdSchema, IdSchema, AbsolutePathSchema]))

export interface ReceiptIdentity {
  sourceRunId: string
  attachmentId: string
  path: string
  identityKey: string
  /** The folder as it was when the images were made; absent when the run had no right to it. */
  parent?: WorkspaceSnapshot['roots'][number]
}

const extensions: Partial<Record<string, string>> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
}

/** What a receipt's key stands for, if there is such an image and the path is the one that it is saved at. */
export function receiptIdentity(store: Store, key: string): ReceiptIdentity {
  const [botId, sourceRunId, attachmentId, path] = receiptKeySchema.parse(key)
  const artifact = store.imageArtifacts.get(sourceRunId)
  const attachment = store.attachments.get(attachmentId)
  const source = artifact?.target.source
  const isImage =
    attachment?.metadata.kind === 'image' && attachment.botId === botId && attachment.messageId === source?.messageId
  const reply = isImage ? store.messages.get(attachment.messageId) : undefined
  const isGenerated = artifact?.generatedAt !== undefined && source?.botId === botId
  if (!isImage || !isGenerated || !reply || recordedFact(reply, 'imageGeneration') !== true) {
    refuse('image_receipt_source_invalid')
  }

  const identityKey = createHash('sha256')
    .update(JSON.stringify([sourceRunId, attachmentId]))
    .digest('hex')
  const { target } = artifact
  const extension = extensions[attachment.metadata.mimeType]
  if (!extension || path !== pathsOf(target).join(target.cwd, `veskbot-image-${identityKey}.${extension}`)) {
    refuse('image_receipt_path_invalid')
  }
  const parent = target.boundary.roots.find(({ canonicalPath }) => canonicalPath === target.cwd)
  return { sourceRunId, attachmentId, path, identityKey, ...(parent && { parent }) }
}

/** The receipt of an image that was saved already. */
export function getReceipt(store: Store, key: string): ImageArtifactReceipt | undefined {
  receiptIdentity(store, key)
  return storedReceipt(store, key)
}

/** Recording the same receipt again changes nothing. */
export function putReceipt(store: Store, key: string, receipt: ImageArtifactReceipt): void {
  const { path, identityKey, bytes, parentDevice, parentInode } = ImageArtifactReceiptSchema.parse(receipt)
  store.database.transaction(() => {
    const { sourceRunId, attachmentId, parent, ...file } = receiptIdentity(store, key)
    const isFile =
      path === file.path &&
      identityKey === file.identityKey &&
      bytes === store.attachments.get(attachmentId)?.metadata.size
    if (!isFile || !parent || parentDevice !== parent.device || parentInode !== parent.inode) {
      refuse('image_receipt_invalid')
    }

    const stored = storedReceipt(store, key)
    if (stored && imageArtifactFingerprint(stored) !== imageArtifactFingerprint(receipt)) {
      refuse('image_receipt_conflict')
    }
    const row = { key, sourceRunId, attachmentId, receipt: JSON.stringify(receipt), createdAt: now() }
    insertRow(store.database, 'image_workspace_receipts', row, 'ON CONFLICT DO NOTHING')
  })
}

function storedReceipt({ database }: Store, key: string): ImageArtifactReceipt | undefined {
  const row = database.get<{ receipt: string }>('SELECT receipt FROM image_workspace_receipts WHERE key = ?', key)
  return row && ImageArtifactReceiptSchema.parse(JSON.parse(row.receipt))
}

/** The folder may lie on a computer of another kind. */
function pathsOf({ boundary: { location } }: ImageArtifactTarget): nodePath.PlatformPath {
  if (!location) return nodePath
  return location.platform === 'win32' ? win32 : posix
}
