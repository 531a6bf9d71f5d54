import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { BackgroundFailureSchema } from './backgroundFailure.ts'
import { InboxCountsSchema, InboxItemSchema, InboxPageSchema } from './item.ts'

export const InboxMethods = {
  /** What waits for the person, newest first. */
  'inbox.list': { params: InboxPageSchema, result: z.array(InboxItemSchema).max(200) },
  'inbox.counts': { params: noParams, result: InboxCountsSchema },
  /** Counts anew how often the task fails, so that its card is gone until it has failed as often again. */
  'inbox.dismissBackgroundTask': { params: BackgroundFailureSchema.pick({ task: true, subject: true, reasonCode: true }), result: ok },
} as const satisfies MethodTable

export const InboxEvents = {
  /** Another set of things waits, or another number. */
  'inbox.changed': z.strictObject({}),
} as const satisfies EventTable
