import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { CategorySchema } from '../permissions/category.ts'
import { BuiltinIdSchema } from './role.ts'

const text = (maximum: number) => z.string().check(maxLength(maximum))

/** One line of what a newer version of a role changes, or leaves as it is. */
export const BuiltinChangeSchema = z.strictObject({
  item: z.enum(['norms', 'permission']),
  action: z.enum(['update', 'add', 'keep']),
  category: CategorySchema.optional(),
  from: text(40).optional(),
  to: text(40).optional(),
  /** Why a line stays: the person changed or removed it, or the new version has it no more. */
  reason: z.enum(['changed', 'removed', 'dropped']).optional(),
})
export type BuiltinChange = z.infer<typeof BuiltinChangeSchema>

export const BuiltinChangesSchema = z.array(BuiltinChangeSchema).max(100)

export const BuiltinUpdatePreviewSchema = z.strictObject({
  /** Something of the newest version still waits for the person, or all of it is in place. */
  state: z.enum(['available', 'current']),
  /** What the latest update has replaced can be put back. */
  restorable: z.boolean(),
  /** Of the role. */
  sourceId: BuiltinIdSchema,
  name: text(200),
  fromVersion: z.int().min(1),
  toVersion: z.int().min(1),
  /** The person has decided against this version. */
  dismissed: z.boolean(),
  /** Of all that the preview shows. */
  revision: z.string().regex(/^[0-9a-f]{16}$/),
  changes: BuiltinChangesSchema,
  kept: BuiltinChangesSchema,
})
export type BuiltinUpdatePreview = z.infer<typeof BuiltinUpdatePreviewSchema>
