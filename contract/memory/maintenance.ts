import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { DefaultModelSchema } from '../providers/modelReference.ts'

/** Why background work on memories stopped. */
export const MemoryFailureReasonSchema = z.enum([
  'busy',
  'network',
  'no_model',
  'local_only_no_model',
  'auth_failed',
  'configuration',
  'budget_exhausted',
  'draft_invalid',
  'failed',
])
export type MemoryFailureReason = z.infer<typeof MemoryFailureReasonSchema>

const model = DefaultModelSchema.pick({ provider: true, id: true })

/** The model that did the work in place of another. */
export const MemoryModelFallbackSchema = z.strictObject({ from: model, to: model })
export type MemoryModelFallback = z.infer<typeof MemoryModelFallbackSchema>

/** One run that tidied the memories up. */
export const MemoryDreamSummarySchema = z.strictObject({
  id: IdSchema,
  startedAt: datetime,
  finishedAt: datetime.nullable(),
  /** A limited run used up its budget. */
  status: z.enum(['running', 'done', 'limited', 'interrupted', 'failed']),
  merged: countSchema,
  retired: countSchema,
  proposed: countSchema,
  tokens: countSchema,
  costUsd: z.number().nonnegative(),
  undoable: z.boolean(),
  /** A budget was raised since the run was limited, so that it may go on. */
  budgetUpdated: z.literal(true).optional(),
  failureReason: MemoryFailureReasonSchema.optional(),
  fallback: MemoryModelFallbackSchema.optional(),
})
export type MemoryDreamSummary = z.infer<typeof MemoryDreamSummarySchema>

/** What work on memories has done and spent lately. */
export const MemoryMaintenanceStatusSchema = z.strictObject({
  lastExtractionAt: datetime.nullable(),
  lastSavedAt: datetime.nullable(),
  /** Since local midnight. */
  dailyUsage: z.strictObject({ costUsd: z.number().nonnegative(), tokens: countSchema }).optional(),
  issue: z
    .strictObject({
      reason: MemoryFailureReasonSchema,
      count: z.int().positive(),
      task: z.enum(['extraction', 'organization']),
    })
    .optional(),
  fallback: MemoryModelFallbackSchema.optional(),
})
export type MemoryMaintenanceStatus = z.infer<typeof MemoryMaintenanceStatusSchema>

export const MemoryOwnerStatusSchema = z.strictObject({
  activeCount: countSchema,
  archivedCount: countSchema,
  /** Not recalled for 90 days. */
  unusedCount: countSchema,
  /** Some were archived automatically. */
  needsOrganization: z.boolean(),
})
export type MemoryOwnerStatus = z.infer<typeof MemoryOwnerStatusSchema>
