import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { CanonicalTimeSchema } from '../common/time.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { BackgroundStateSchema } from './power.ts'
import { RoutineRunViewSchema } from './run.ts'
import { RoutineCountsSchema, RoutineNextSchema } from './tray.ts'

export const MissedPolicySchema = z.enum(['catchup', 'skip', 'ask'])
export type MissedPolicy = z.infer<typeof MissedPolicySchema>

/** What happened to routines while nobody or nothing was there, and how it goes on. */
export const RoutineAwayMethods = {
  /** `missedPolicy` is the routine's own from then on. */
  'routines.missed.resolve': {
    params: z.strictObject({ runId: IdSchema, action: z.enum(['catchup', 'skip']), missedPolicy: MissedPolicySchema.optional() }),
    result: RoutineRunViewSchema,
  },
  /** All that were paused because the person was away, or only these. */
  'routines.resumeAway': { params: z.strictObject({ ids: z.array(IdSchema).min(1).max(200).optional() }), result: ok },
  'routines.summary': {
    params: noParams,
    result: z.strictObject({
      counts: RoutineCountsSchema,
      next: RoutineNextSchema.nullable(),
      pausedUntil: CanonicalTimeSchema.nullable(),
      background: BackgroundStateSchema,
      at: CanonicalTimeSchema,
    }),
  },
} as const satisfies MethodTable
