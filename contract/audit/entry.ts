import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { AuditDetailSchema } from './detail.ts'
import { AuditKindSchema } from './kind.ts'

/** What a Bot did, or what was decided about it. */
export const AuditEntrySchema = z.strictObject({
  id: IdSchema,
  at: datetime,
  botId: IdSchema,
  kind: AuditKindSchema,
  summary: z.string(),
  detail: AuditDetailSchema,
  runId: IdSchema.nullable(),
})
export type AuditEntry = z.infer<typeof AuditEntrySchema>
