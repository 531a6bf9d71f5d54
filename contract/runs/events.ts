import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import type { MethodTable } from '../rpc/tables.ts'

const TERMINAL_KINDS: ReadonlySet<string> = new Set(['run.finished', 'run.interrupted', 'run.sealed'])
/** Whether an event tells how its run ended. */
export const isTerminalRunEvent = (kind: string): boolean => TERMINAL_KINDS.has(kind)

const reason = z.string().min(1).check(maxLength(200))

/** One entry of a run's event log without its content. */
export const RunEventSummarySchema = z
  .strictObject({
    seq: z.int().positive(),
    runId: IdSchema,
    conversationId: IdSchema,
    kind: z.string().min(1).check(maxLength(100)),
    at: datetime,
    outcome: z
      .strictObject({ status: reason, stopReason: reason.nullable(), errorCode: reason.nullable() })
      .optional(),
  })
  .refine(
    ({ kind, outcome }) => isTerminalRunEvent(kind) === (outcome !== undefined),
    'Outcome must match a terminal run event',
  )
export type RunEventSummary = z.infer<typeof RunEventSummarySchema>

export const RunEventMethods = {
  'runs.events': {
    params: z.strictObject({ runId: IdSchema, afterSeq: countSchema, limit: z.int().min(1).max(200).optional() }),
    result: z.strictObject({
      events: z.array(RunEventSummarySchema).max(200),
      nextSeq: countSchema,
      /** The log is sealed and this page reached its end: nothing more will come. */
      settled: z.boolean(),
    }),
  },
} as const satisfies MethodTable
