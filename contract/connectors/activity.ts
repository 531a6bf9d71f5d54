import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ConnectorNetworkSiteSchema } from '../permissions/site.ts'
import type { MethodTable } from '../rpc/tables.ts'

const name = z.string().check(maxLength(200))

/** One use of a connection by a Bot. */
export const ConnectionUseSchema = z.strictObject({
  /** Of the log's entry, or of the approval for what waits to be sent. */
  id: IdSchema,
  at: datetime,
  botId: IdSchema,
  /** Null once the Bot is gone: the log outlives it. */
  botName: name.nullable(),
  groupId: IdSchema.nullable(),
  groupName: name.nullable(),
  runId: IdSchema.nullable(),
  tool: name.min(1).nullable(),
  kind: z.enum(['read', 'write']),
  /** "pending" waits for the person; "denied" was refused by them or by a rule. */
  outcome: z.enum(['done', 'failed', 'denied', 'pending', 'running']),
  reasonCode: z.string().regex(/^[a-z][a-z0-9_]{0,79}$/).nullable(),
})
export type ConnectionUse = z.infer<typeof ConnectionUseSchema>

/** The last row of a page: its time and its id. */
export const ConnectionUseCursorSchema = z.string().regex(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d{1,3})?Z~[0-9a-f-]{36}$/)

/** What Bots asked for, what was written with the person's consent, and the key that only proves who asks. */
export const ConnectionDataCategorySchema = z.enum(['requests', 'written_content', 'credential'])

export const ConnectionDestinationSchema = z.strictObject({
  destination: z.discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('domain'), domain: ConnectorNetworkSiteSchema }),
    z.strictObject({ kind: z.literal('this_computer') }),
  ]),
  categories: z.array(ConnectionDataCategorySchema).max(3),
  /** The last use that reached it. */
  lastAt: datetime.nullable(),
})
export type ConnectionDestination = z.infer<typeof ConnectionDestinationSchema>

export const ConnectorActivityMethods = {
  /** Newest first, 10 unless more are asked for. */
  'connectors.recentUse': {
    params: z.strictObject({ id: IdSchema, before: ConnectionUseCursorSchema.optional(), limit: z.int().min(1).max(50).optional() }),
    result: z.strictObject({ items: z.array(ConnectionUseSchema).max(50), nextCursor: ConnectionUseCursorSchema.nullable() }),
  },
  'connectors.dataDestinations': {
    params: z.strictObject({ id: IdSchema }),
    result: z.strictObject({ items: z.array(ConnectionDestinationSchema).max(192) }),
  },
} as const satisfies MethodTable
