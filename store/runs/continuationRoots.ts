import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'

import type { Database } from '../base/database.ts'

const limitSchema = z.int().min(1).max(500)

/** A page of the root runs that a table knows, after the last one seen; it may have been released meanwhile. */
export function continuationRoots(
  database: Database,
  table: 'continuation_ledgers' | 'continuation_intents',
  after: string | null,
  limit: number,
): string[] {
  const rows = database.all<{ root: string }>(
    `SELECT DISTINCT root_run_id AS root FROM ${table} WHERE root_run_id > ? ORDER BY root_run_id LIMIT ?`,
    after === null ? '' : IdSchema.parse(after),
    limitSchema.parse(limit),
  )
  return rows.map(({ root }) => IdSchema.parse(root))
}
