import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { CheckpointCaptureSchema } from './checkpoint.ts'
import { RunFileChangeKindSchema } from './fileChange.ts'
import { changedPath, lineCounts } from './status.ts'
import { ChangesTargetSchema } from './target.ts'

export const TurnFileSchema = z.strictObject({
  path: changedPath,
  /** From the run's primary folder on, when the file is in it. */
  displayPath: changedPath,
  kind: RunFileChangeKindSchema,
  ...lineCounts,
  binary: z.boolean(),
  diffAvailable: z.boolean(),
  previewable: z.boolean().optional(),
})
export type TurnFile = z.infer<typeof TurnFileSchema>

/** What one run changed. */
export const ChangesTurnSchema = z.strictObject({
  checkpoint: CheckpointCaptureSchema.optional(),
  /** Null when no run has changed anything. */
  runId: IdSchema.nullable(),
  botId: IdSchema.nullable(),
  root: z.string().nullable(),
  files: z.array(TurnFileSchema).max(500),
  total: countSchema,
  truncated: z.boolean(),
  /** Those that the person has put back are no longer among the files. */
  restoredCount: countSchema.optional(),
})
export type ChangesTurn = z.infer<typeof ChangesTurnSchema>

export const ChangesTurnMethods = {
  /** One run, or the latest in the conversation that changed files. */
  'changes.turn': { params: z.union([z.strictObject({ runId: IdSchema }), ChangesTargetSchema]), result: ChangesTurnSchema },
} as const satisfies MethodTable
