/*
 * Checks the settings repository against a test store made anew for each test, with the log
 * entries collected in an array. The cases cover storage key by key, values that can't be read,
 * the default model taken over from the main Bot, and what a raised budget does to memory runs.
 * Some of them go past the repository with SQL, to plant values that its set would refuse or to
 * see what the table really holds.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createTestStore, insertRow } from '../testStore.ts'
import { DEFAULT_SETTINGS } from './defaults.ts'

let store: Store
let warnings: unknown[]
beforeEach((test) => {
  warnings = []
  store = createTestStore(test, { warn: (entry) => void warnings.push(entry) })
})

test('an empty table reads as the defaults, and a change is stored key by key', () => {
  // For a missing row the repository overrides the default of openAtLogin with true. This read
  // also stores a row for defaultModel, holding null.
  expect(store.settings.get()).toEqual({ ...DEFAULT_SETTINGS, openAtLogin: true })
  expect(store.settings.set({ theme: 'dark', liveIslandKinds: [] })).toMatchObject({ theme: 'dark', liveIslandKinds: [] })
  // The whole patch is parsed before anything is written, so the cost of 101 also keeps the valid
  // language from being stored.
  expect(() => store.settings.set({ language: 'en', memoryDreamCostUsd: 101 })).toThrow()
  expect(store.settings.get()).toMatchObject({ language: 'system', theme: 'dark' })
  expect([store.settings.remove('theme'), store.settings.remove('theme')]).toEqual([true, false])
  expect(store.settings.get().theme).toBe('system')
})

test('a value that this version cannot read gives way to its default, is logged, and stays stored', () => {
  store.settings.set({ theme: 'dark', language: 'en' })
  // Two ways to be unreadable: "sepia" is valid JSON that the schema rejects, while tr isn't JSON
  // at all.
  store.database.execute(`UPDATE settings SET value = '"sepia"' WHERE key = 'theme'; INSERT INTO settings VALUES ('liveIsland', 'tr')`)
  expect(store.settings.get()).toMatchObject({ theme: 'system', language: 'en', liveIsland: true })
  store.settings.set({ language: 'zh' })
  expect(store.settings.get()).toMatchObject({ theme: 'system', language: 'zh' })
  // Three reads have met the bad rows, but each place is logged once. Broken JSON is noticed while
  // the rows are collected, before the schema sees the theme, hence this order.
  expect(warnings).toMatchObject([{ place: 'settings.liveIsland' }, { place: 'settings.theme' }])
  expect(store.database.get("SELECT value FROM settings WHERE key = 'theme'")).toEqual({ value: '"sepia"' })
})

test('the default model is the main Bot\'s until one is stored', () => {
  const main = store.bots.ensureMainBot()
  store.bots.update(main.id, { modelProvider: 'p', modelId: 'm', thinkingLevel: 'high' })
  const derived = { provider: 'p', id: 'm', thinkingLevel: 'high', thinkingPreference: null }
  expect(store.settings.get({ initializeDefaultModel: false }).defaultModel).toEqual(derived)
  // A read that doesn't initialize leaves no row behind; the next one stores what it derived, and
  // from then on the Bot's changes don't show.
  expect(store.database.all('SELECT 1 FROM settings')).toEqual([])
  expect(store.settings.get().defaultModel).toEqual(derived)
  store.bots.update(main.id, { modelId: 'other' })
  expect(store.settings.get().defaultModel).toEqual(derived)
  // A stored null counts as stored, so the main Bot isn't asked again.
  expect(store.settings.set({ defaultModel: null }).defaultModel).toBeNull()
})

test('raising a budget lets stopped memory work of the latest day go on', () => {
  const at = new Date().toISOString()
  insertRow(store, 'memory_dream_runs', { day: '1', started_at: '2026-01-01T00:00:00.000Z', status: 'limited' })
  const run = insertRow(store, 'memory_dream_runs', { day: '2', started_at: at, status: 'limited', cost_usd: 0.1 })
  insertRow(store, 'memory_extractions', { bot_id: 'b', conversation_id: 'c', status: 'done', created_at: at, cost_usd: 0.5 })
  const update = (): unknown =>
    store.database.get<{ value: string }>('SELECT budget_update AS value FROM memory_dream_runs WHERE id = ?', run)?.value

  // From the default 0.5 down to 0.4: nothing is raised, so the run only learns that budgets were
  // saved.
  store.settings.set({ memoryExtractionDailyCostUsd: 0.4 })
  expect(update()).toBe('saved')
  // 0.1 is above the default of 0.05 for one run, so this raises the run's budget.
  store.settings.set({ memoryDreamCostUsd: 0.1 })
  expect(update()).toBe('continue')
  // The day's budget rises from 0.4 to 1, and the 0.5 spent on the extraction had used up the old
  // one.
  store.settings.set({ memoryExtractionDailyCostUsd: 1 })
  expect(update()).toBe('retry')
  // Lowering a budget doesn't take back the retry that was granted before.
  store.settings.set({ memoryDreamCostUsd: 0.05 })
  expect(update()).toBe('retry')
  expect(store.database.all("SELECT budget_update AS value FROM memory_dream_runs WHERE day = '1'")).toEqual([{ value: null }])
})
