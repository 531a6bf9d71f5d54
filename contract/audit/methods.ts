import * as z from 'zod'

import { ApprovalCategorySchema } from '../approvals/policy.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { BotPageSchema } from '../common/page.ts'
import { datetime } from '../common/time.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { AuditEntrySchema } from './entry.ts'
import { AuditKindSchema } from './kind.ts'

/** Bookkeeping of connections from before an entry's detail could say that it is internal. */
export const legacyInternalConnectorSummaries = [
  'Connector lifecycle intent recorded',
  'Connector catalog published',
  'Connector resources drained',
] as const

export const AuditQuerySchema = BotPageSchema.extend({ kind: AuditKindSchema.optional(), groupId: IdSchema.optional() })
export type AuditQuery = z.infer<typeof AuditQuerySchema>

export const ActivityCountQuerySchema = z.strictObject({
  botId: IdSchema.optional(),
  groupId: IdSchema.optional(),
  from: datetime.optional(),
})
export type ActivityCountQuery = z.infer<typeof ActivityCountQuerySchema>

/** How many entries are alike in all that the activity log can filter by. */
export const AuditCountBucketSchema = z.strictObject({
  /** Entries, steps of desktop control or background commands. */
  source: z.enum(['audit', 'computer', 'background']),
  kind: AuditKindSchema.nullable(),
  category: ApprovalCategorySchema.nullable(),
  internal: z.boolean(),
  count: countSchema,
})
export type AuditCountBucket = z.infer<typeof AuditCountBucketSchema>

export const AuditMethods = {
  /** Newest first; a page with fewer entries than asked for is the last. */
  'audit.list': { params: AuditQuerySchema, result: z.array(AuditEntrySchema).max(200) },
  'audit.counts': { params: ActivityCountQuerySchema, result: z.array(AuditCountBucketSchema).max(10_000) },
} as const satisfies MethodTable
