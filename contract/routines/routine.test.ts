/*
 * Checks what a routine draft accepts and fills in, and which output folders count as relative and
 * inside. Each draft row changes one valid base, so a refusal comes from that change.
 */
import { expect, test } from 'vitest'

import { RoutineDraftSchema, RoutineOutputFolderSchema } from './routine.ts'

const botId = crypto.randomUUID()
/**
 * The padding around the expression is deliberate: the base draft parses only because the schema
 * trims it.
 */
const daily = { kind: 'cron', expr: ' 0 9 * * 1-5 ', timezone: 'UTC' }
const once = { kind: 'once', at: '2026-03-04T08:00:00.000Z', timezone: 'UTC' }

test.each([
  [{}, true],
  [{ instructions: ' ' }, false],
  [{ instructions: '', workflow: { skillId: botId } }, true],
  [{ triggers: [once] }, true],
  [{ triggers: [once, daily] }, false],
  [{ triggers: [{ ...daily, expr: '0 9 * * MON' }] }, false],
  [{ name: 'a'.repeat(41) }, false],
  [{ maxDurationMin: 4 }, false],
])('a routine with %j can be made: %s', (changes, isValid) => {
  // The changes are spread last, so they replace whole fields of the base; triggers are swapped,
  // not merged.
  const { success, data } = RoutineDraftSchema.safeParse({ botId, name: 'Report', instructions: 'Write it', triggers: [daily], ...changes })
  expect(success).toBe(isValid)
  if (data) expect(data).toMatchObject({ workplace: { kind: 'bot' }, output: { enabled: true, folder: null, period: 'auto' }, enabled: true })
})

test.each([['a/b', true], ['/a', false], ['a/../b', false], ['a/b.', false], ['a /b', false], [String.raw`a\b`, false], ['c:a', false]])('results go into %j: %s', (folder, isValid) => {
  expect(RoutineOutputFolderSchema.safeParse(folder).success).toBe(isValid)
})
