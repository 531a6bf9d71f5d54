/**
 * Places a date by local midnights in today, the rest of this week, or earlier.
 */
export type Period = 'today' | 'week' | 'earlier'

/** Weeks begin on Mondays. */
export function periodOf(date: Date, now: Date): Period {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  if (date >= new Date(year, month, day)) return 'today'
  // Monday gives 0 days back and Sunday (0 + 6) % 7 = 6; a day below 1 runs into the month before.
  // An invalid date fails both comparisons.
  return date >= new Date(year, month, day - ((now.getDay() + 6) % 7)) ? 'week' : 'earlier'
}
