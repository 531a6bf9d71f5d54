/*
 * Takes memory consolidation runs through their states and reads the latest one back after the
 * steps. The tests cover what checkpoints add up, which runs may resume, what pruning spares and
 * how saved budgets mark a stopped run. The latest run is the one with the greatest day, not the
 * one created last, so the days passed to start matter.
 */
import { randomUUID } from 'node:crypto'

import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createTestStore } from '../testStore.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

const at = (day: string): string => `${day}T08:00:00.000Z`
const start = (day = '2026-01-02'): string => store.memoryDreams.start(day, at(day), 'a')
/**
 * Each checkpoint merges 1, so two of them must add up to 2.
 */
const progress = (receipts = 0) => ({
  merged: 1,
  retired: 0,
  proposed: receipts,
  receipts: Array.from({ length: receipts }, () => ({ botId: randomUUID(), proposalId: randomUUID() })),
})

test('a run adds up what it has done, and a checkpoint that fails leaves nothing', () => {
  // Still running, but of an earlier day, which is enough for its checkpoint to be refused.
  const old = start('2026-01-01')
  const id = start()
  const fallback = { from: { provider: 'p', id: 'a' }, to: { provider: 'p', id: 'b' } }
  const owner = { scope: 'user', ownerId: 'user' } as const
  const watermark = () => store.database.get('SELECT through_seq AS seq FROM memory_dream_source_watermarks')
  store.memoryDreams.checkpoint(id, 'b', { ...progress(60), fallback }, { ...owner, through: 7 })
  // 5 lies below the stored 7, so the watermark stays while the cursor moves on to 'c'.
  store.memoryDreams.checkpoint(id, 'c', progress(), { ...owner, through: 5 })
  // 60 more receipts would make 120, above the limit of 100. The parse throws, and neither cursor
  // 'd' nor watermark 9 is kept.
  expect(() => store.memoryDreams.checkpoint(id, 'd', progress(60), { ...owner, through: 9 })).toThrow()
  expect(() => store.memoryDreams.checkpoint(old, 'd', progress())).toThrow('dream_checkpoint_unowned')
  // Usage replaces the totals instead of adding to them, and the negative cost reads back as 0.
  store.memoryDreams.usage(id, 10, -1)
  expect(store.memoryDreams.last()).toMatchObject({ id, cursor: 'c', merged: 2, proposed: 60, tokens: 10, costUsd: 0, fallback, undone: 0 })
  expect(store.memoryDreams.last()?.receipts).toHaveLength(60)
  expect(watermark()).toEqual({ seq: 7 })

  store.memoryDreams.finish(id, 'failed', at('2026-01-03'), 'network')
  // Only a running run can be finished or take usage, so this and the next call change nothing.
  store.memoryDreams.finish(id, 'done', at('2026-01-04'))
  store.memoryDreams.usage(id, 99, 99)
  expect(store.memoryDreams.last()).toMatchObject({ status: 'failed', finishedAt: at('2026-01-03'), failureReason: 'network', tokens: 10 })
  expect(() => store.memoryDreams.checkpoint(id, 'd', progress())).toThrow('dream_checkpoint_unowned')
})

test('only a run that was cut off, failed or got a larger budget goes on', () => {
  const id = start()
  const saved = { dailyRaised: false, runRaised: false, dailyWasExhausted: false }
  const resume = () => store.memoryDreams.resume(id)
  // A run that is still running can't be resumed.
  expect(resume).toThrow('dream_resume_unowned')
  store.memoryDreams.recover(at('2026-01-03'))
  expect(store.memoryDreams.last()).toMatchObject({ status: 'interrupted', finishedAt: at('2026-01-03') })
  resume()
  store.memoryDreams.finish(id, 'limited', at('2026-01-03'))
  expect(resume).toThrow()
  // With nothing raised the mark becomes 'saved', which does not let the run go on.
  store.memoryDreams.budgetsSaved(saved)
  expect(resume).toThrow()
  store.memoryDreams.budgetsSaved({ ...saved, runRaised: true })
  resume()
  // Resuming keeps the mark; the next finish clears it.
  expect(store.memoryDreams.last()).toMatchObject({ status: 'running', finishedAt: null, budgetUpdate: 'continue' })
  store.memoryDreams.finish(id, 'failed', at('2026-01-03'))
  // A failed run could go on, but not once it is undone.
  store.memoryDreams.markUndone(id)
  expect(resume).toThrow()

  // Both runs started before the limit, yet the running one is spared. Its day is the earlier, so
  // last() shows it only if the other was deleted.
  const running = start('2026-01-01')
  store.memoryDreams.prune(at('2026-02-01'))
  expect(store.memoryDreams.last()?.id).toBe(running)
})

test.each([
  [{ dailyRaised: false, runRaised: false, dailyWasExhausted: false }, null, 'saved'],
  [{ dailyRaised: false, runRaised: true, dailyWasExhausted: false }, null, 'continue'],
  [{ dailyRaised: true, runRaised: false, dailyWasExhausted: false }, null, 'continue'],
  [{ dailyRaised: true, runRaised: false, dailyWasExhausted: true }, null, 'retry'],
  [{ dailyRaised: true, runRaised: false, dailyWasExhausted: false }, 'budget_exhausted', 'retry'],
  [{ dailyRaised: true, runRaised: false, dailyWasExhausted: true }, 'network', 'saved'],
] as const)('budgets saved as %j after the reason %s allow to "%s"', (budgets, reason, update) => {
  store.memoryDreams.finish(start(), 'limited', at('2026-01-02'), reason ?? undefined)
  store.memoryDreams.budgetsSaved(budgets)
  expect(store.memoryDreams.last()?.budgetUpdate).toBe(update)
  // Saving again with nothing raised must not lower 'continue' or 'retry'.
  store.memoryDreams.budgetsSaved({ dailyRaised: false, runRaised: false, dailyWasExhausted: false })
  expect(store.memoryDreams.last()?.budgetUpdate).toBe(update)
})
