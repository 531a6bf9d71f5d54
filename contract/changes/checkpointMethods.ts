import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { FolderIdSchema } from '../topics/folders.ts'
import { FileCheckpointSchema, FileRestoreSchema } from './checkpoint.ts'
import { ChangesTargetSchema } from './target.ts'

const inTarget = z.strictObject({ target: ChangesTargetSchema })
const ofRun = inTarget.extend({ runId: IdSchema })
const one = inTarget.extend({ id: IdSchema })
const restore = inTarget.extend({ restoreId: IdSchema })
const RESTORE_MS = 120_000
const summary = FileCheckpointSchema.omit({ items: true })

export const FileCheckpointMethods = {
  /** One for each folder that the run wrote in. */
  'changes.checkpoints.forRun': { params: ofRun, result: z.array(summary.extend({ rootId: FolderIdSchema })).max(5) },
  /** Newest first. */
  'changes.checkpoints.list': {
    params: inTarget.extend({ before: IdSchema.optional(), limit: z.int().min(1).max(50).default(20) }),
    result: z.strictObject({ items: z.array(summary).max(50), nextBefore: IdSchema.nullable() }),
  },
  'changes.checkpoints.get': { params: one, result: FileCheckpointSchema },
  'changes.checkpoints.create': { params: ofRun, result: FileCheckpointSchema },
  /** Asked again with the same `requestId`, it is the same restore. */
  'changes.checkpoints.restore': {
    params: one.extend({
      requestId: IdSchema,
      /** The checkpoint as the person saw it. */
      expectedVersion: z.int().positive(),
      itemIds: z.array(IdSchema).min(1).max(500),
    }),
    result: FileRestoreSchema,
    timeoutMs: RESTORE_MS,
  },
  /** Newest first. */
  'changes.checkpoints.restores': {
    params: one.extend({ before: IdSchema.optional(), limit: z.int().min(1).max(20).default(10) }),
    result: z.strictObject({ items: z.array(FileRestoreSchema).max(20), nextBefore: IdSchema.nullable() }),
  },
  /** Goes on with a restore that was cut short. */
  'changes.checkpoints.resume': { params: restore, result: FileRestoreSchema, timeoutMs: RESTORE_MS },
  /** Finds out how far a restore came, and writes nothing. */
  'changes.checkpoints.recover': { params: restore, result: FileRestoreSchema, timeoutMs: RESTORE_MS },
} as const satisfies MethodTable
