import { basename, join } from 'node:path'

import { type PreviewKind, previewKind } from '#contract/preview/kind.ts'
import type { PreviewFile, PreviewSource } from '#contract/preview/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { ExecError } from '#platform/base/execError.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { errorCode } from '#platform/base/systemError.ts'
import { openFile } from '#platform/files/openFile.ts'
import { resolveAttachmentPath } from '#store/messages/attachmentPath.ts'

import type { Brain } from '../../brain.ts'

/** A page can hold this much and still answer at once. */
const MAX_BYTES = 50 * 1024 * 1024

export interface SourceFile {
  readonly path: string
  /** The file counts only inside of it. */
  readonly root: string
  readonly kind: PreviewKind | undefined
}

/** Where the file lies that a source names: nothing but what came with that message, or what that run changed. */
export function findSource({ store, dataDir }: Brain, source: PreviewSource): SourceFile {
  if ('runId' in source) {
    const change = store.runFileChanges.summarize(source.runId).find(({ path }) => path === source.path)
    return change ? { path: change.path, root: change.root, kind: previewKind(basename(change.path)) } : refuse('preview_missing')
  }
  const stored = store.attachments.get(source.attachmentId)
  if (stored?.messageId !== source.messageId) return refuse('preview_missing')
  const { kind, name } = stored.metadata
  // A picture may have been named by somebody who didn't think of a file.
  return { path: resolveAttachmentPath(dataDir, stored.path), root: join(dataDir, 'bots'), kind: previewKind(name) ?? (kind === 'image' ? kind : undefined) }
}

export async function readPreview(source: SourceFile, expectedRevision: string | undefined, signal: AbortSignal): Promise<PreviewFile> {
  const { kind } = source
  if (!kind) return refuse('preview_unsupported')
  const { bytes, revision } = await readSource(source, signal)
  if (expectedRevision !== undefined && revision !== expectedRevision) return refuse('preview_changed')
  return { kind, revision, ...(kind === 'markdown' || kind === 'code' ? { text: decode(bytes) } : { data: bytes.toString('base64') }) }
}

/** The whole file, and what names this content of it. */
export async function readSource({ path, root }: SourceFile, signal: AbortSignal): Promise<{ bytes: Buffer; revision: string }> {
  const file = await realTarget(path)
  if (!isInside(await realTarget(root), file)) return refuse('preview_missing')
  const bytes = await readBytes(file, signal)
  const revision = Buffer.from(await crypto.subtle.digest('SHA-256', bytes)).toString('hex')
  signal.throwIfAborted()
  return { bytes, revision }
}

async function readBytes(file: string, signal: AbortSignal): Promise<Buffer<ArrayBuffer>> {
  try {
    await using handle = await openFile(file)
    const { size } = await handle.stat()
    if (size > MAX_BYTES) return refuse('preview_limit')
    // Somebody may write on while it is read: no more is taken than there was.
    const bytes = Buffer.alloc(size)
    let length = 0
    while (length < size) {
      signal.throwIfAborted()
      const { bytesRead } = await handle.read(bytes, length, Math.min(size - length, STEP_BYTES), length)
      if (bytesRead === 0) break
      length += bytesRead
    }
    return bytes.subarray(0, length)
  } catch (error) {
    if (error instanceof ExecError || MISSING.has(errorCode(error) ?? '')) return refuse('preview_missing')
    throw error
  }
}

const STEP_BYTES = 4 * 1024 * 1024
const MISSING = new Set(['ENOENT', 'ENOTDIR', 'EISDIR', 'EINVAL', 'ELOOP'])

function decode(bytes: Buffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return refuse('preview_encoding')
  }
}

type Refusal = 'preview_missing' | 'preview_unsupported' | 'preview_limit' | 'preview_changed' | 'preview_encoding'

function refuse(reason: Refusal): never {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}
