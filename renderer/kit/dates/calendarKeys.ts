/*
 * Maps the arrow, Home, End and page keys to the day they lead to; each step builds a new date and
 * leaves the active one as it was.
 */
import { addDays, addMonths } from './day.ts'

type Step = (active: Date, weekStartsOn: number, shift: boolean) => Date

/**
 * Adding 7 keeps the remainder from going negative: a Sunday (0) in a week from Monday (1) gives
 * (0 - 1 + 7) % 7 = 6.
 */
const daysIntoWeek = (day: Date, weekStartsOn: number): number => (day.getDay() - weekStartsOn + 7) % 7

/** Where a key leads on the grid of days. */
export const calendarKeys: Readonly<Partial<Record<string, Step>>> = {
  ArrowLeft: (active) => addDays(active, -1),
  ArrowRight: (active) => addDays(active, 1),
  ArrowUp: (active) => addDays(active, -7),
  ArrowDown: (active) => addDays(active, 7),
  Home: (active, weekStartsOn) => addDays(active, -daysIntoWeek(active, weekStartsOn)),
  End: (active, weekStartsOn) => addDays(active, 6 - daysIntoWeek(active, weekStartsOn)),
  PageUp: (active, _, shift) => addMonths(active, shift ? -12 : -1),
  PageDown: (active, _, shift) => addMonths(active, shift ? 12 : 1),
}
