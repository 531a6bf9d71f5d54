export type DateMode = 'date' | 'time' | 'datetime'

export interface ValueParts {
  /** Noon of that day, so that no change of the clocks moves it to another. */
  day?: Date | undefined
  hour?: number | undefined
  minute?: number | undefined
}

const DEFAULT_HOUR = 9
const DEFAULT_MINUTE = 0
const KEY_LENGTH = 10

export const twoDigits = (value: number): string => String(value).padStart(2, '0')
export const clockText = (hour: number, minute: number): string => `${twoDigits(hour)}:${twoDigits(minute)}`

/** What is out of range rolls over: day 0 is the last of the month before. */
export const makeDay = (year: number, month: number, date: number): Date => new Date(year, month, date, 12)

export const today = (): Date => addDays(new Date(), 0)

export const addDays = (day: Date, days: number): Date => makeDay(day.getFullYear(), day.getMonth(), day.getDate() + days)

export function addMonths(day: Date, months: number): Date {
  const last = makeDay(day.getFullYear(), day.getMonth() + months + 1, 0)
  return makeDay(last.getFullYear(), last.getMonth(), Math.min(day.getDate(), last.getDate()))
}

/** The first Monday after the day, never the day itself. */
export const nextMonday = (day: Date): Date => addDays(day, ((8 - day.getDay()) % 7) || 7)

export const dayKey = (day: Date): string =>
  `${String(day.getFullYear()).padStart(4, '0')}-${twoDigits(day.getMonth() + 1)}-${twoDigits(day.getDate())}`

export const sameDay = (a: Date | undefined, b: Date | undefined): boolean => a !== undefined && b !== undefined && dayKey(a) === dayKey(b)

/** Day keys are ordered as texts; an absent or empty bound does not limit. */
export function withinRange(day: Date, min = '', max = ''): boolean {
  const key = dayKey(day)
  return (min === '' || key >= min.slice(0, KEY_LENGTH)) && (max === '' || key <= max.slice(0, KEY_LENGTH))
}

export function parseDay(text: string): Date | undefined {
  const [, year, month, date] = /^(\d{4})-(\d{2})-(\d{2})/.exec(text) ?? []
  if (!year) return undefined
  const day = makeDay(Number(year), Number(month) - 1, Number(date))
  return dayKey(day) === text.slice(0, KEY_LENGTH) ? day : undefined
}

function parseClock(text: string): Pick<ValueParts, 'hour' | 'minute'> {
  const [, hours, minutes] = /^(\d{2}):(\d{2})/.exec(text) ?? []
  const hour = Number(hours)
  const minute = Number(minutes)
  return hour < 24 && minute < 60 ? { hour, minute } : {}
}

export function parseValue(mode: DateMode, value: string): ValueParts {
  if (mode === 'time') return parseClock(value)
  const day = parseDay(value)
  return mode === 'date' ? { day } : { day, ...parseClock(value.slice(KEY_LENGTH + 1)) }
}

export function formatValue(
  mode: DateMode,
  { day, hour = DEFAULT_HOUR, minute = DEFAULT_MINUTE }: ValueParts,
  fallback: Date,
): string {
  const clock = clockText(hour, minute)
  if (mode === 'time') return clock
  const key = dayKey(day ?? fallback)
  return mode === 'date' ? key : `${key}T${clock}`
}

/** Six weeks that hold the day's month, each beginning on that weekday (0 is Sunday). */
export function monthGrid(day: Date, weekStartsOn: number): Date[][] {
  const first = makeDay(day.getFullYear(), day.getMonth(), 1)
  const start = addDays(first, -((first.getDay() - weekStartsOn + 7) % 7))
  return Array.from({ length: 6 }, (_, week) => Array.from({ length: 7 }, (__, date) => addDays(start, week * 7 + date)))
}
