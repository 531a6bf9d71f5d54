import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { MemoryDreamSummarySchema, MemoryFailureReasonSchema, MemoryModelFallbackSchema } from './maintenance.ts'

/** A model reads and answers several times. */
const WORK_MS = 330_000
/** The person looks for a file meanwhile. */
const DIALOG_MS = 720_000

/** Bytes of a file of memories, written or read. */
export const TRANSFER_LIMIT = 1_048_576

const dream = z.strictObject({ id: IdSchema })
const asked = z.strictObject({ ownerInitiated: z.literal(true) })

const MemorySortResultSchema = z.strictObject({
  status: z.enum(['done', 'cancelled', 'limited', 'failed']),
  moves: countSchema,
  processed: countSchema,
  total: countSchema,
  failureReason: MemoryFailureReasonSchema.optional(),
  fallback: MemoryModelFallbackSchema.optional(),
})
export type MemorySortResult = z.infer<typeof MemorySortResultSchema>

export const MemoryUpkeepMethods = {
  /** The text of a file that the person picks, if any. */
  'memory.pickImport': { params: noParams, result: z.string().check(maxLength(TRANSFER_LIMIT)).nullable(), timeoutMs: DIALOG_MS },
  'memory.dream.last': { params: noParams, result: MemoryDreamSummarySchema.nullable() },
  /** Tidies the memories up now; answers when that is done. */
  'memory.dream.run': { params: asked, result: MemoryDreamSummarySchema, timeoutMs: WORK_MS },
  'memory.dream.changes': {
    params: dream,
    result: z
      .array(z.strictObject({ proposalId: IdSchema, botName: z.string().check(maxLength(1000)), text: z.string().check(maxLength(8000)) }))
      .max(100),
  },
  'memory.dream.undo': { params: dream, result: ok },
  /** Moves what is known to all Bots to the only one that needs it. */
  'memory.sortIntoPlace': { params: asked.extend({ runId: IdSchema }), result: MemorySortResultSchema, timeoutMs: WORK_MS },
  /** Answers once the run has ended and what it took is counted. */
  'memory.cancelSortIntoPlace': { params: z.strictObject({ runId: IdSchema }), result: ok, timeoutMs: WORK_MS },
} as const satisfies MethodTable
