import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { InboxCountsSchema, InboxItemSchema, InboxPageSchema } from './item.ts'

export const InboxMethods = {
  /** What waits for the person, newest first. */
  'inbox.list': { params: InboxPageSchema, result: z.array(InboxItemSchema).max(200) },
  'inbox.counts': { params: noParams, result: InboxCountsSchema },
} as const satisfies MethodTable

export const InboxEvents = {
  /** Another set of things waits, or another number. */
  'inbox.changed': z.strictObject({}),
} as const satisfies EventTable
