import { expect, test } from 'vitest'

import type { IndependentBackgroundState } from '#contract/wire/ownerState.ts'

import { BackgroundServiceStore } from './backgroundService.ts'

const state: IndependentBackgroundState = {
  lifecycle: 'ready',
  instance: null,
  version: '1.0.0',
  startedAt: null,
  preferences: { exitBehavior: 'continue', startAtLogin: false },
  effectiveExitBehavior: 'continue',
  clients: 1,
  management: { kind: 'launchd', available: true, registered: false, enabled: false, reason: 'available' },
}

test('an answer from before a change is not taken for what holds after it', async () => {
  const old = Promise.withResolvers<IndependentBackgroundState>()
  const answers = [Promise.resolve(state), old.promise]
  const store = new BackgroundServiceStore({
    serviceState: () => answers.shift() ?? old.promise,
    preferences: (patch) => Promise.resolve({ ...state, preferences: { ...state.preferences, ...patch } }),
  })
  expect(await store.save({ startAtLogin: true })).toBe(false)
  await store.refresh()
  const reading = store.refresh()
  expect(await store.save({ startAtLogin: true })).toBe(true)
  old.resolve(state)
  await reading
  expect(store.getSnapshot()).toMatchObject({ saving: false, state: { preferences: { startAtLogin: true } } })
  store.follow()()
})

test('a change that got no answer may have been taken or not, until the next reading', async () => {
  const store = new BackgroundServiceStore({
    serviceState: () => Promise.resolve(state),
    preferences: () => Promise.reject(new Error('background_timeout')),
  })
  await store.refresh()
  expect(await store.save({ exitBehavior: 'stop' })).toBe(false)
  expect(store.getSnapshot()).toMatchObject({ state: undefined, failure: 'uncertain' })
  await store.refresh()
  expect(store.getSnapshot()).toMatchObject({ state, failure: undefined })
  store.follow()()
})
