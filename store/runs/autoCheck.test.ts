/*
 * Checks the two stores behind automatic checks: the settings of a Bot and the commands of a
 * folder. Both tell "nothing decided yet" apart from a decision that happens to be off or empty,
 * and the tests follow one record through these states in order.
 */
import { beforeEach, expect, test } from 'vitest'

import { AUTO_CHECK_DEFAULT_ROUNDS } from '#contract/execution/autoCheck.ts'

import type { Store } from '../store.ts'
import { createBot, createTestStore } from '../testStore.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

test('a role decides about the checks only while the person hasn\'t', () => {
  const botId = createBot(store).id
  const settings = (enabled: boolean, rounds: number, stored: boolean) => ({ botId, enabled, rounds, stored })
  expect(store.botAutoCheck.get(botId)).toEqual(settings(false, AUTO_CHECK_DEFAULT_ROUNDS, false))
  // Setting only the rounds leaves the switch undecided, so `stored` stays false and the role may
  // still turn it on below.
  expect(store.botAutoCheck.set(botId, { rounds: 3 })).toEqual(settings(false, 3, false))
  expect(store.botAutoCheck.setDefault(botId, true)).toBe(true)
  expect(store.botAutoCheck.get(botId)).toEqual(settings(true, 3, true))
  expect(store.botAutoCheck.set(botId, { enabled: false })).toEqual(settings(false, 3, true))
  expect(store.botAutoCheck.setDefault(botId, true)).toBe(false)
  expect(store.botAutoCheck.get(botId)).toEqual(settings(false, 3, true))
  expect(() => store.botAutoCheck.set(botId, { rounds: 4 })).toThrow()
  // The settings are read back starting from the bots table, so an unknown Bot gives undefined.
  expect(store.botAutoCheck.set(crypto.randomUUID(), { enabled: true })).toBeUndefined()
})

test('a folder without commands is told apart from one that needs none', () => {
  const { folderChecks } = store
  expect(folderChecks.get('key')).toBeNull()
  folderChecks.set('key', '/work', [' npm test ', 'npm run lint'])
  expect(folderChecks.get('key')).toEqual(['npm test', 'npm run lint'])
  // A tab, a line break, a blank command and a fourth command are each refused, and the two stored
  // ones stay.
  for (const commands of [['a\tb'], ['a\nb'], [' '], ['a', 'b', 'c', 'd']]) expect(() => folderChecks.set('key', '/work', commands)).toThrow()
  expect(folderChecks.get('key')).toHaveLength(2)
  folderChecks.set('key', '/work', [])
  expect(folderChecks.get('key')).toEqual([])
  // A stored list that doesn't hold strings reads like no list at all.
  store.database.run("UPDATE folder_checks SET commands = '[1]'")
  expect(folderChecks.get('key')).toBeNull()
  folderChecks.forget('key')
  expect(folderChecks.get('key')).toBeNull()
})
