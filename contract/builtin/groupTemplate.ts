import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { BuiltinIdSchema } from './role.ts'

const text = (maximum: number) => z.string().check(maxLength(maximum))

/** A group that can be made with all its members, in the language of the interface. */
export const BuiltinGroupViewSchema = z.strictObject({
  id: BuiltinIdSchema,
  name: text(200),
  summary: text(200),
  /** One of the members. */
  coordinator: BuiltinIdSchema,
  /** Their roles. */
  members: z.array(BuiltinIdSchema).min(2).max(6),
  announcement: text(8000),
  /** The coordinator's first message. */
  welcome: text(4000),
  quickStarts: z.array(text(300)).max(6),
})
export type BuiltinGroupView = z.infer<typeof BuiltinGroupViewSchema>
