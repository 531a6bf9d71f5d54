import type * as z from 'zod'

import { defined } from './rows.ts'

/**
 * What was stored, read field by field where it can't be read as a whole: a value of a newer version, or a damaged one,
 * gives way to its fallback and takes nothing else with it.
 */
export function readFields<T extends object>(
  schema: z.ZodType<T>,
  record: Readonly<Record<string, unknown>>,
  fallbacks: Readonly<Record<string, unknown>>,
  onUnreadable: (field: string) => void,
): T {
  const read = schema.safeParse(record)
  if (read.success) return read.data
  const fields = read.error.issues.flatMap((issue) => (issue.path.length > 0 ? String(issue.path[0]) : issue.code === 'unrecognized_keys' ? issue.keys : []))
  for (const field of fields) onUnreadable(field)
  return schema.parse(defined({ ...record, ...Object.fromEntries(fields.map((field) => [field, fallbacks[field]])) }))
}
