import * as z from 'zod'

import { IMAGE_LIMIT } from '#contract/attachments/limits.ts'
import { DigestSchema } from '#contract/common/digest.ts'
import { IdSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import { AbsolutePathSchema } from '#contract/common/path.ts'
import { WorkspaceSnapshotSchema } from '#contract/execution/workspace.ts'
import { ImageModeSchema } from '#contract/images/model.ts'
import { FolderIdSchema } from '#contract/topics/folders.ts'

const provider = z.string().min(1).check(maxLength(200))
const modelId = z.string().min(1).check(maxLength(500))
const fileIdentity = z.string().min(1).check(maxLength(100))

const routineWorkplaceSchema = z.strictObject({
  kind: z.enum(['bot', 'folder']).optional(),
  folderId: FolderIdSchema.optional(),
  readonly: z.array(FolderIdSchema).max(256).optional(),
  cwd: FolderIdSchema.optional(),
  temporaryRoots: z
    .array(z.strictObject({ id: IdSchema, path: AbsolutePathSchema }))
    .max(202)
    .optional(),
})

/** The run that made the images, and where it worked. */
const ImageSourceSchema = z.strictObject({
  botId: IdSchema,
  runId: IdSchema,
  messageId: IdSchema,
  conversationId: IdSchema,
  groupId: IdSchema.optional(),
  threadId: IdSchema.optional(),
  taskId: IdSchema.optional(),
  cycleId: IdSchema.optional(),
  routineRunId: IdSchema.optional(),
  routineSource: z.enum(['routine', 'trial']).optional(),
  routineWorkplace: routineWorkplaceSchema.optional(),
  language: z.enum(['zh', 'en']),
})
export type ImageSource = z.infer<typeof ImageSourceSchema>

export const ImageArtifactTargetSchema = z.strictObject({
  source: ImageSourceSchema,
  /** The folder that the images are saved into. */
  cwd: AbsolutePathSchema,
  boundary: WorkspaceSnapshotSchema,
})
export type ImageArtifactTarget = z.infer<typeof ImageArtifactTargetSchema>

export const ImageArtifactModelSchema = z.strictObject({
  provider,
  id: modelId,
  /** The service as the person sees it: a host, never an address with credentials. */
  recipient: z.string().min(1).check(maxLength(1000)),
  mode: ImageModeSchema,
  /** The Bot's own model when another one made the images. */
  botModel: z.strictObject({ provider, id: modelId }).optional(),
})
export type ImageArtifactModel = z.infer<typeof ImageArtifactModelSchema>

export interface ImageArtifact {
  target: ImageArtifactTarget
  model: ImageArtifactModel
  createdAt: string
  /** Absent until the generation has succeeded. */
  generatedAt?: string
}

/** An image that was saved as a file. */
export const ImageArtifactReceiptSchema = z.strictObject({
  path: AbsolutePathSchema,
  identityKey: DigestSchema,
  sha256: DigestSchema,
  bytes: z.int().positive().max(IMAGE_LIMIT),
  device: fileIdentity,
  inode: fileIdentity,
  parentDevice: fileIdentity,
  parentInode: fileIdentity,
})
export type ImageArtifactReceipt = z.infer<typeof ImageArtifactReceiptSchema>
