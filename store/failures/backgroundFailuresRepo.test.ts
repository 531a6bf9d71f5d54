/*
 * Checks when repeated background failures show up in the inbox and what makes them leave it
 * again.
 */
import { expect, test } from 'vitest'

import { createTestStore } from '../testStore.ts'

test('the person hears of work that keeps failing, until it goes well or they have heard enough', (context) => {
  const store = createTestStore(context)
  const failure = { task: 'routine_run', subject: 'a', reasonCode: 'timeout' } as const
  const fail = (times: number): void => Array.from({ length: times }).forEach(() => store.backgroundFailures.failed(failure, 'Report'))
  const told = () => store.inbox.list().map((item) => item.kind === 'background_task' && item.health)
  fail(2)
  expect(told()).toEqual([])
  fail(1)
  expect(told()).toMatchObject([{ ...failure, subjectName: 'Report', streak: 3 }])
  store.backgroundFailures.clear(failure)
  // `clear` dropped the streak of 3, so these two count as 1 and 2 and stay below the threshold;
  // the next one makes 3 and is told again.
  fail(2)
  expect([told(), store.inbox.counts().background_task]).toEqual([[], 0])
  fail(1)
  expect(told()).toHaveLength(1)
  store.backgroundFailures.succeeded(failure)
  expect(told()).toEqual([])
})
