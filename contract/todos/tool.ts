import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { date } from '../common/time.ts'
import { todoQuery } from './methods.ts'
import { invalidDates, todoDecorations, TodoDueSchema, TodoStatusSchema, TodoTitleSchema, validDates } from './todo.ts'

/** Names the outside thing that a todo was made from, so that Bots that meet it twice note it once. */
export const SourceKeySchema = z.string().trim().min(1).check(maxLength(200)).describe(
  'Fully qualified source key: service + stable account/calendar identity + item ID + recurring instance date when applicable. Never use a bare item ID. Reuse the same key across Bots for the same source item; omit it if source identity is unknown.',
)

/** Models like to fill in a cursor that they don't have. */
export const optionalPageBefore = z
  .union([z.string(), z.number(), z.null()])
  .transform((value) => IdSchema.safeParse(value).data)
  .optional()
  .describe('Omit before for the first page; never pass placeholders. Use the ID from the previous page.')

/** All fields of all actions in one flat record, as models fill it best. */
export const PersonalTodoToolDeclarationSchema = z.strictObject({
  ...todoDecorations,
  from: date.optional(),
  to: date.optional(),
  action: z.enum(['create', 'list', 'complete', 'reopen']),
  title: TodoTitleSchema.optional(),
  dueAt: TodoDueSchema.optional(),
  sourceKey: SourceKeySchema.optional(),
  id: IdSchema.optional(),
  status: TodoStatusSchema.optional(),
  before: optionalPageBefore,
  limit: z.int().min(1).max(100).optional(),
})

export const PersonalTodoInputSchema = z.discriminatedUnion('action', [
  z
    .strictObject({ ...todoDecorations, action: z.literal('create'), title: TodoTitleSchema, dueAt: TodoDueSchema.optional(), sourceKey: SourceKeySchema.optional() })
    .refine(validDates, invalidDates),
  z.strictObject({ ...todoQuery, action: z.literal('list') }).refine(validDates, invalidDates),
  z.strictObject({ action: z.literal('complete'), id: IdSchema }),
  z.strictObject({ action: z.literal('reopen'), id: IdSchema }),
])
export type PersonalTodoInput = z.infer<typeof PersonalTodoInputSchema>

type Field = Exclude<keyof z.infer<typeof PersonalTodoToolDeclarationSchema>, 'action'>

export const ACTION_FIELDS: Readonly<Record<PersonalTodoInput['action'], readonly Field[]>> = {
  create: ['title', 'dueAt', 'color', 'sticker', 'endAt', 'sourceKey'],
  list: ['from', 'to', 'status', 'before', 'limit'],
  complete: ['id'],
  reopen: ['id'],
}

/** Where null says something: no day, no colour. */
export const NULL_MEANS_EMPTY: ReadonlySet<string> = new Set<Field>(['dueAt', 'color', 'sticker', 'endAt'])

/** Drops what belongs to other actions or was only filled in; what nobody knows stays, to be refused. */
export function actionFields(input: unknown): unknown {
  if (typeof input !== 'object' || input === null || Array.isArray(input)) return input
  const action = Object.entries(ACTION_FIELDS).find(([name]) => 'action' in input && input.action === name)
  if (!action) return input
  const own = new Set<string>(action[1])
  const isKept = ([field, value]: [string, unknown]): boolean => {
    if (field === 'action' || !(field in PersonalTodoToolDeclarationSchema.shape)) return true
    return own.has(field) && (value !== null || NULL_MEANS_EMPTY.has(field))
  }
  return Object.fromEntries(Object.entries(input).filter(isKept))
}
