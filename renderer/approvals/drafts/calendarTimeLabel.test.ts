/*
 * Checks the label's edges: seconds appear only when they aren't 00, Chinese gets full-width
 * brackets, bare GMT becomes GMT+0, and a half-hour offset keeps its full form.
 */
import { expect, it } from 'vitest'

import { calendarTimeLabel } from './calendarTimeLabel.ts'

it.each([
  ['2026-03-01T09:30:00+08:00', 'Asia/Shanghai', 'en', '2026-03-01 09:30 (Asia/Shanghai, GMT+8)'],
  ['2026-03-01T09:30:15+08:00', 'Asia/Shanghai', 'zh', '2026-03-01 09:30:15（Asia/Shanghai, GMT+8）'],
  ['2026-03-01T00:00:00Z', 'UTC', 'en', '2026-03-01 00:00 (UTC, GMT+0)'],
  ['2026-03-01T00:00:00Z', 'Asia/Kolkata', 'en', '2026-03-01 05:30 (Asia/Kolkata, GMT+05:30)'],
] as const)('writes %s as %s has it', (time, zone, language, label) => {
  expect(calendarTimeLabel(time, zone, language)).toBe(label)
})
