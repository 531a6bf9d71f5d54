/*
 * Checks the edges of the draft schemas: size in bytes, times with a zone, and distinct arguments.
 */
import { expect, it } from 'vitest'

import { CalendarDraftContentSchema, DraftBindingSchema, DraftContentSchema } from './draft.ts'

it('counts a draft in bytes', () => {
  // The character takes three bytes in UTF-8: 21,845 of them make 65,535 bytes, one more makes
  // 65,538, past 65,536. A count of characters would let both through.
  const fits = (bytes: number) => DraftContentSchema.safeParse('文'.repeat(bytes / 3)).success
  expect([fits(65_535), fits(65_538)]).toEqual([true, false])
})

it('wants to know the zone of a calendar event', () => {
  const event = (start: string) => CalendarDraftContentSchema.safeParse({ title: 'a', start, end: '2026-01-02T10:00:00Z' }).success
  expect(['2026-01-02T09:00:00+08:00', '2026-01-02T09:00:00'].map(event)).toEqual([true, false])
})

it('binds content and target to two arguments', () => {
  const fits = (part: object) => DraftBindingSchema.safeParse({ contentField: 'text', targetField: 'to', ...part }).success
  expect([fits({}), fits({ targetTemplate: '#{channel}' }), fits({ targetTemplate: '#' }), fits({ targetField: 'text' })]).toEqual([
    true, true, false, false,
  ])
})
