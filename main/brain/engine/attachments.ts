/*
 * Turns files that come with a message, and files that a run adds to its reply, into private files
 * below the data folder. For a message, stored attachments are read back first, then each file
 * gets a place and a form for the model, and the bytes are written last; the rows are left to the
 * caller, who gets `discard` for a refusal. For a reply, file, row and event follow in one go.
 * Paths are kept relative and joined with the data folder for access to the disk.
 */
import { randomUUID } from 'node:crypto'
import { readFile, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'

import type { Attachment, AttachmentInput } from '#contract/attachments/attachment.ts'
import { fileMime } from '#contract/attachments/fileTypes.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { writePrivateFile } from '#platform/base/privateFile.ts'
import { imageType } from '#platform/files/imageType.ts'
import type { ImagePart, TextPart } from '#platform/models/message.ts'
import { resolveAttachmentPath } from '#store/messages/attachmentPath.ts'

import type { Brain } from '../brain.ts'
import { services as modelContent } from '../services/modelContent/index.ts'
import { messages as words } from '../words/messages.ts'
import type { RunContext } from './runContext.ts'

/** An attachment whose file is written and whose row is not. */
export interface ReadyAttachment {
  readonly metadata: Attachment
  /** As the store keeps it: below the data folder. */
  readonly path: string
  /**
   * Present when the file is a copy: the id of the stored attachment that it was made from.
   */
  readonly sourceAttachmentId?: string
  /** What the model gets of it. */
  readonly parts: readonly (ImagePart | TextPart)[]
}

/** Writes what a message brings along into its Bot's folder; `discard` takes the files back when the message is refused. */
export async function saveAttachments(
  brain: Brain,
  botId: string,
  inputs: readonly AttachmentInput[],
  storedIds: readonly string[],
  seesImages: () => Promise<boolean>,
): Promise<{ attachments: ReadyAttachment[]; discard: () => Promise<void> }> {
  // Comes before any write, so an unknown id or one of another Bot fails with nothing to take
  // back.
  const copies = await Promise.all(storedIds.map((id) => readStored(brain, botId, id)))
  // New files first, then copies. `attachments` keeps this order, which lets the write below find
  // its bytes by index.
  const files = [...inputs.map((input) => ({ ...input, bytes: Buffer.from(input.data, 'base64') })), ...copies]
  const attachments = await Promise.all(files.map((file) => describe(brain, botId, file, seesImages)))
  const discard = async (): Promise<void> => {
    // With `force` a file that was not written yet is no error.
    await Promise.all(attachments.map(({ path }) => rm(join(brain.dataDir, path), { force: true })))
  }
  try {
    await Promise.all(attachments.map(({ path }, index) => writePrivateFile(join(brain.dataDir, path), files[index]?.bytes ?? '')))
  } catch (error) {
    await discard()
    throw error
  }
  return { attachments, discard }
}

/** Puts a copy of a file into the reply that a run writes. */
export async function addToReply(brain: Brain, { id: runId, request, outlet }: RunContext, { name, bytes }: Pick<File, 'name' | 'bytes'>): Promise<Attachment> {
  const { bot, topicId: conversationId, cause: { groupId } = {} } = request
  // The bytes decide whether it is an image; otherwise the type comes from the name, and a name
  // that tells nothing gives the general binary type.
  const mimeType = imageType(bytes)
  const { path, metadata } = placeOf(bot.id, { kind: mimeType ? 'image' : 'file', name, mimeType: mimeType ?? fileMime(name) ?? 'application/octet-stream', bytes })
  await writePrivateFile(join(brain.dataDir, path), bytes)
  const { messageId } = outlet
  try {
    // Thrown inside the `try`, so that the file just written is removed again.
    if (messageId === undefined) throw new Error(words.noReply)
    brain.store.attachments.create({ messageId, attachment: metadata, path, ownerBotId: bot.id })
    brain.emit('chat.attachments', { botId: bot.id, conversationId, ...(groupId && { groupId }), runId, messageId, attachments: [metadata] })
  } catch (error) {
    await rm(join(brain.dataDir, path), { force: true })
    throw error
  }
  return metadata
}

/** The bytes of a stored attachment, only while they lie where attachments do. */
export async function readAttachment({ store, dataDir }: Brain, id: string) {
  const stored = store.attachments.get(id)
  if (!stored) throw new RpcError(RpcErrorCodes.attachmentInvalid, 'attachment_unavailable')
  const file = resolveAttachmentPath(dataDir, stored.path)
  // `bytes` reads on demand: a caller can check the owner first without loading the file.
  return { ...stored, file, bytes: () => readFile(file) }
}

interface File {
  readonly kind: 'image' | 'file'
  readonly name: string
  readonly mimeType: string
  readonly bytes: Buffer
  readonly sourceAttachmentId?: string
}

/** A file that was sent before is copied, so that either message can go without the other's. */
async function readStored(brain: Brain, botId: string, id: string): Promise<File> {
  const { metadata, botId: owner, bytes } = await readAttachment(brain, id)
  // The same error as for an id that doesn't exist.
  if (owner !== botId) throw new RpcError(RpcErrorCodes.attachmentInvalid, 'attachment_unavailable')
  const { kind, name, mimeType } = metadata
  return { kind, name, mimeType, bytes: await bytes(), sourceAttachmentId: id }
}

function placeOf(botId: string, { kind, name, mimeType, bytes }: File): { path: string; metadata: Attachment } {
  const id = randomUUID()
  // Only the extension of the given name gets into the path, in lower case and without other
  // characters: "Plan B.PDF" ends in ".pdf", "a.tar.gz" in ".gz". The full name stays in the
  // metadata.
  const path = `bots/${botId}/attachments/${id}${extname(name).toLowerCase().replace(/[^.a-z0-9]/g, '')}`
  return { path, metadata: { id, kind, name, mimeType, size: bytes.length } }
}

async function describe(brain: Brain, botId: string, file: File, seesImages: () => Promise<boolean>): Promise<ReadyAttachment> {
  const { path, metadata } = placeOf(botId, file)
  // The path is where the file will lie; it isn't written yet, so the content has to come from the
  // bytes passed along.
  const { parts, sentPercent } = await modelContent(brain).read({ ...file, path: join(brain.dataDir, path) }, seesImages)
  return {
    path,
    metadata: { ...metadata, ...(sentPercent !== undefined && { truncated: true, sentPercent }) },
    parts,
    ...(file.sourceAttachmentId && { sourceAttachmentId: file.sourceAttachmentId }),
  }
}
