import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { RunFileChangeKindSchema } from './fileChange.ts'

const MAX_ITEMS = 500

/** The files that a run touched, as they were before, so that they can be restored. */
export const FileCheckpointSchema = z.strictObject({
  id: IdSchema,
  botId: IdSchema,
  runId: IdSchema,
  root: z.string().check(maxLength(4096)),
  state: z.enum(['available', 'partial', 'expired']),
  version: z.int().positive(),
  createdAt: datetime,
  items: z
    .array(
      z
        .strictObject({
          id: IdSchema,
          path: z.string().min(1).check(maxLength(4096)),
          kind: RunFileChangeKindSchema,
          restorable: z.boolean(),
          /** Why the file cannot be restored. */
          reason: z.enum(['snapshot_missing', 'command', 'unsafe_path', 'quota']).nullable(),
        })
        .refine(({ restorable, reason }) => restorable === (reason === null)),
    )
    .max(MAX_ITEMS),
  truncated: z.boolean(),
})
export type FileCheckpoint = z.infer<typeof FileCheckpointSchema>

/** One restore of chosen files, under the id that its caller gave. */
export const FileRestoreSchema = z.strictObject({
  id: IdSchema,
  checkpointId: IdSchema,
  state: z.enum(['intent', 'running', 'done', 'conflict', 'interrupted']),
  /** Where the files that it replaced are kept. */
  recoveryPath: z.string().check(maxLength(4096)),
  items: z
    .array(
      z.strictObject({
        itemId: IdSchema,
        state: z.enum(['pending', 'restored', 'conflict', 'interrupted']),
        reason: z
          .enum(['file_changed', 'unsafe_path', 'recovery_interrupted', 'file_in_use'])
          .nullable()
          .optional(),
      }),
    )
    .max(MAX_ITEMS),
  createdAt: datetime,
  updatedAt: datetime,
})
export type FileRestore = z.infer<typeof FileRestoreSchema>

/** Whether a run's changes were kept, as its reply's usage tells under `fileCheckpoint`. */
export const CheckpointCaptureSchema = z.discriminatedUnion('state', [
  z.strictObject({ state: z.literal('retained'), checkpointId: IdSchema, reason: z.null() }),
  z.strictObject({
    state: z.literal('skipped'),
    reason: z.enum([
      'checkpoint_bytes_quota',
      'project_items_quota',
      'snapshot_unavailable',
      'authority_changed',
      'capture_interrupted',
      'capture_failed',
    ]),
  }),
])
export type CheckpointCapture = z.infer<typeof CheckpointCaptureSchema>
