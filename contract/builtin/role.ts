import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { CategorySchema, LevelSchema } from '../permissions/category.ts'

const text = (maximum: number) => z.string().check(maxLength(maximum))

export const BuiltinIdSchema = text(64).regex(/^[a-z0-9]+(?:-[a-z0-9]+)*$/)

/** The shelves of the role picker, in their order. */
export const BuiltinRoleCategorySchema = z.enum(['engineering', 'product-design', 'data-research', 'content', 'office', 'general'])
export type BuiltinRoleCategory = z.infer<typeof BuiltinRoleCategorySchema>

/** What a role may decide about its rights. Only commands, which run confined, may go without asking. */
export const BuiltinOverridesSchema = z
  .partialRecord(CategorySchema, LevelSchema)
  .refine((levels) => Object.entries(levels).every(([category, level]) => level !== 'always' || category === 'run_command'), 'Not a level for a role')
export type BuiltinOverrides = z.infer<typeof BuiltinOverridesSchema>

const quickPrompts = z.array(text(300)).max(3)

/** A role in the language of the interface. */
export const BuiltinRoleViewSchema = z.strictObject({
  id: BuiltinIdSchema,
  version: z.int().min(1),
  category: BuiltinRoleCategorySchema,
  name: text(60),
  defaultBotName: text(60),
  summary: text(200),
  persona: text(4000),
  norms: text(8000),
  avatar: z.strictObject({ shape: text(40), color: text(40), eyes: text(40) }),
  permissionOverrides: BuiltinOverridesSchema,
  quickPrompts,
  /** A Bot shows those that nobody edited in the language of the moment and not in the one that it was made in. */
  quickPromptsByLanguage: z.strictObject({ zh: quickPrompts, en: quickPrompts }),
  autoCheck: z.boolean(),
})
export type BuiltinRoleView = z.infer<typeof BuiltinRoleViewSchema>

/** A line of work, and the roles that go with it. */
export const BuiltinProfessionViewSchema = z.strictObject({
  id: BuiltinIdSchema,
  name: text(60),
  blurb: text(200),
  icon: text(40),
  roles: z.array(BuiltinIdSchema).max(10),
})
export type BuiltinProfessionView = z.infer<typeof BuiltinProfessionViewSchema>
