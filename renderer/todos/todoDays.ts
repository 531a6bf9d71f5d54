import type { PersonalTodo } from '#contract/todos/todo.ts'

import { dayKey, twoDigits } from '../kit/dates/day.ts'

type Due = Pick<PersonalTodo, 'dueAt' | 'endAt'>

export const firstDay = ({ dueAt }: Pick<Due, 'dueAt'>): string => dueAt?.slice(0, 10) ?? ''
export const lastDay = (todo: Due): string => todo.endAt ?? firstDay(todo)
/** As it was written, such as 09:30; nothing for a whole day. */
export const clockOf = ({ dueAt }: Pick<Due, 'dueAt'>): string => dueAt?.slice(11, 16) ?? ''

export const todoOnDay = (todo: Due, day: string): boolean => todo.dueAt !== null && firstDay(todo) <= day && day <= lastDay(todo)

/** A day is past when it has ended, and so is what takes several; a time of day is past at once. */
export function dueIsPast(dueAt: string, endAt?: string | null, now = new Date()): boolean {
  return endAt || dueAt.length === 10 ? (endAt ?? dueAt) < dayKey(now) : Date.parse(dueAt) < now.getTime()
}

export const overdue = ({ status, dueAt, endAt }: Due & Pick<PersonalTodo, 'status'>, now?: Date): boolean =>
  status === 'open' && dueAt !== null && dueIsPast(dueAt, endAt, now)

/** The moment at which this computer's clock shows that day and time. */
export function localDeadline(day: string, clock: string): string {
  const offset = -new Date(`${day}T${clock}`).getTimezoneOffset()
  const distance = Math.abs(offset)
  return `${day}T${clock}:00${offset < 0 ? '-' : '+'}${twoDigits(Math.trunc(distance / 60))}:${twoDigits(distance % 60)}`
}

export interface WeekDay<Todo> {
  lanes: (Todo | undefined)[]
  /** How many fall on the day, with or without a lane. */
  count: number
}

/** Gives each todo one lane for all of its days, the first ones first; what finds none is only counted. */
export function weekLanes<Todo extends Due>(days: readonly string[], todos: readonly Todo[], lanes = 2): WeekDay<Todo>[] {
  const week = days.map((): WeekDay<Todo> => ({ lanes: Array.from({ length: lanes }), count: 0 }))
  for (const todo of todos) {
    const own = week.filter((_, index) => todoOnDay(todo, days[index] ?? ''))
    for (const day of own) day.count++
    const lane = Array.from({ length: lanes }, (_, index) => index).find((index) => own.every((day) => !day.lanes[index]))
    if (lane !== undefined) for (const day of own) day.lanes[lane] = todo
  }
  return week
}
