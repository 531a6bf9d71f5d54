import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { date, datetime, datetimeWithOffset } from '../common/time.ts'

export const PersonalTodoColors = ['coral', 'apricot', 'lemon', 'mint', 'sky', 'lavender', 'blossom', 'stone'] as const
export type PersonalTodoColor = (typeof PersonalTodoColors)[number]

/** The picture that is shown for each; records hold only its name. */
export const PersonalTodoStickers = {
  phone: '\u{1F4DE}',
  cake: '\u{1F382}',
  plane: '\u2708\uFE0F',
  pill: '\u{1F48A}',
  work: '\u{1F4BC}',
  home: '\u{1F3E0}',
  money: '\u{1F4B0}',
  book: '\u{1F4DA}',
  run: '\u{1F3C3}',
  heart: '\u2764\uFE0F',
  star: '\u2B50',
  meeting: '\u{1F5D3}\uFE0F',
} as const
export type PersonalTodoSticker = keyof typeof PersonalTodoStickers

const stickers = Object.keys(PersonalTodoStickers) as PersonalTodoSticker[]

export const todoDecorations = {
  color: z.enum(PersonalTodoColors).nullable().optional(),
  sticker: z.enum(stickers).nullable().optional(),
  /** The last day of something that takes several. */
  endAt: date.nullable().optional(),
}

export const TodoTitleSchema = z.string().trim().min(1).check(maxLength(500))
/** A whole day, or a time of day. */
export const TodoDueSchema = z.union([date, datetimeWithOffset]).nullable()
export const TodoStatusSchema = z.enum(['open', 'done'])
export type TodoStatus = z.infer<typeof TodoStatusSchema>

interface Dates {
  dueAt?: string | null | undefined
  endAt?: string | null | undefined
  from?: string | undefined
  to?: string | undefined
}

export const invalidDates = 'Invalid date range'

/** Days compare as texts. */
export function validDates({ dueAt, endAt, from, to }: Dates): boolean {
  if (endAt && (!dueAt || endAt < dueAt.slice(0, 10))) return false
  return from === undefined || to === undefined || from <= to
}

const todo = {
  ...todoDecorations,
  id: IdSchema,
  title: TodoTitleSchema,
  dueAt: TodoDueSchema,
  status: TodoStatusSchema,
  /** The Bot that noted it, and where; null for what the person wrote. */
  sourceBotId: IdSchema.nullable(),
  sourceConversationId: IdSchema.nullable(),
  createdAt: datetime,
  updatedAt: datetime,
}

/** Something that the person wants to remember to do. */
export const PersonalTodoSchema = z.strictObject(todo).refine(validDates, invalidDates)
export type PersonalTodo = z.infer<typeof PersonalTodoSchema>
