import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { CanonicalTimeSchema } from '../common/time.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { OnceTimeInputSchema } from './onceTime.ts'
import { RoutinePreauthInputSchema } from './preauthorization.ts'
import { RoutineDraftSchema, RoutinePartialDraftSchema, RoutineSchema } from './routine.ts'

const fieldName = z
  .string()
  .trim()
  .min(1)
  .check(maxLength(200))
  .refine((name) => !['__proto__', 'constructor', 'prototype'].includes(name))

export const RoutineProposalPayloadSchema = z.strictObject({
  /** Missing for a new routine. */
  routineId: IdSchema.optional(),
  draft: RoutinePartialDraftSchema,
  /** As it was accepted, whatever becomes of the routine. */
  acceptedDraft: RoutineDraftSchema.optional(),
  /** What the person still has to say. */
  missingFields: z.array(fieldName).max(20).default([]),
  expectedVersion: z.int().positive().optional(),
  questions: z.array(z.string().check(maxLength(500))).max(20).optional(),
  onceRequest: OnceTimeInputSchema.optional(),
  /** What can't be allowed beforehand. */
  blockedPreauth: z
    .array(z.strictObject({ operation: RoutinePreauthInputSchema, reason: z.enum(['permission_ceiling', 'invalid_scope']) }))
    .max(200)
    .default([]),
})

/** A routine, or a change of one, that a Bot suggests. */
export const RoutineProposalSchema = z.strictObject({
  id: IdSchema,
  botId: IdSchema,
  messageId: IdSchema.nullable(),
  payload: RoutineProposalPayloadSchema,
  status: z.enum(['open', 'accepted', 'declined', 'expired']),
  resolvedRoutineId: IdSchema.nullable(),
  dedupeKey: z.string().min(1).check(maxLength(1024)),
  createdAt: CanonicalTimeSchema,
  resolvedAt: CanonicalTimeSchema.nullable(),
})
export type RoutineProposal = z.infer<typeof RoutineProposalSchema>

export const RoutineProposalMethods = {
  'routines.proposal.resolve': {
    params: z.strictObject({
      proposalId: IdSchema,
      accept: z.boolean(),
      edits: RoutinePartialDraftSchema.optional(),
      /** To what was missing and is no field of the routine. */
      answers: z
        .record(z.string().min(1).check(maxLength(200)), z.string().trim().min(1).check(maxLength(1000)))
        .refine((answers) => Object.keys(answers).length <= 20)
        .optional(),
    }),
    result: z.strictObject({ proposal: RoutineProposalSchema, routine: RoutineSchema.nullable() }),
  },
} as const satisfies MethodTable
