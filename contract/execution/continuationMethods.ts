import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { ContinuationPendingSchema } from './continuation.ts'

const conversation = z.strictObject({ conversationId: IdSchema })

export const ContinuationMethods = {
  'continuations.list': {
    params: z.strictObject({ after: IdSchema.optional(), limit: z.int().min(1).max(200).optional() }),
    result: z.strictObject({ items: z.array(ContinuationPendingSchema).max(200), nextAfter: IdSchema.nullable() }),
  },
  'continuations.resume': {
    params: conversation.extend({ confirmed: z.literal(true) }),
    result: z.strictObject({
      resumed: countSchema,
      /** What they stood on is no longer so. */
      dropped: countSchema,
      /** Still paused for the person or a review. */
      kept: countSchema,
      /** The topic is at work: they can be resumed later. */
      busy: countSchema,
    }),
  },
  'continuations.discard': { params: conversation, result: z.strictObject({ discarded: countSchema }) },
} as const satisfies MethodTable

export const ContinuationEvents = {
  /** None are left with a count of 0. */
  'continuations.pending': ContinuationPendingSchema,
} as const satisfies EventTable
