import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { date, datetime } from '../common/time.ts'
import { InboxOriginSchema } from '../inbox/origin.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { invalidDates, PersonalTodoSchema, todoDecorations, TodoDueSchema, TodoStatusSchema, TodoTitleSchema, validDates } from './todo.ts'

/** The change is made only when nobody has changed the todo after this moment. */
const unchangedSince = datetime.optional()

/**
 * dueAt may be null but can't be left out, so an update carries title and dueAt every time; only
 * the decorations are optional.
 */
const written = { ...todoDecorations, title: TodoTitleSchema, dueAt: TodoDueSchema }

/**
 * An end day needs a due day and can't come before it: due on the 5th and ending on the 4th is
 * refused.
 */
export const PersonalTodoCreateSchema = z.strictObject({ ...written, requestId: IdSchema }).refine(validDates, invalidDates)
export type PersonalTodoCreate = z.infer<typeof PersonalTodoCreateSchema>

export const PersonalTodoUpdateSchema = z.strictObject({ ...written, unchangedSince, id: IdSchema }).refine(validDates, invalidDates)
export type PersonalTodoUpdate = z.infer<typeof PersonalTodoUpdateSchema>

export const todoQuery = {
  /** Only what falls on these days. */
  from: date.optional(),
  to: date.optional(),
  status: TodoStatusSchema.default('open'),
  /** The last one of the page before. */
  before: IdSchema.optional(),
  limit: z.int().min(1).max(100).default(30),
}
/**
 * Either end of the range may be missing; with both, from can't be later than to.
 */
const PersonalTodoQuerySchema = z.strictObject(todoQuery).refine(validDates, invalidDates)
/**
 * This is the query after parsing, so status and limit are present even when the caller left them
 * out.
 */
export type PersonalTodoQuery = z.infer<typeof PersonalTodoQuerySchema>

/**
 * safeExtend keeps the date check of PersonalTodoSchema while it adds the origin.
 */
export const ListedPersonalTodoSchema = PersonalTodoSchema.safeExtend({ origin: InboxOriginSchema.optional() })
export type ListedPersonalTodo = z.infer<typeof ListedPersonalTodoSchema>

export const PersonalTodoMethods = {
  'personalTodos.create': { params: PersonalTodoCreateSchema, result: PersonalTodoSchema },
  'personalTodos.update': { params: PersonalTodoUpdateSchema, result: PersonalTodoSchema },
  'personalTodos.delete': { params: z.strictObject({ unchangedSince, id: IdSchema, confirmed: z.literal(true) }), result: z.null() },
  'personalTodos.list': { params: PersonalTodoQuerySchema, result: z.array(ListedPersonalTodoSchema).max(100) },
  'personalTodos.undatedCount': { params: noParams, result: countSchema },
  'personalTodos.counts': { params: noParams, result: z.strictObject({ open: countSchema, done: countSchema }) },
  'personalTodos.setStatus': { params: z.strictObject({ unchangedSince, id: IdSchema, status: TodoStatusSchema }), result: PersonalTodoSchema },
} as const satisfies MethodTable
