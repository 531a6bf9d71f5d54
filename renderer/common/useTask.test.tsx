/*
 * Drives `useTask` under the gallery's settings and changes its scope by rendering again. What
 * matters is which state outlives a run and which outlives a scope: blocking survives the next run
 * but not a new scope, and an old action can't write into the new one.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'

import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { SetupError, useTask } from './useTask.ts'

const show = (scope: string) => renderHook((next = scope) => useTask(next), { initialProps: scope, wrapper: GallerySettings })

test('without a place for secrets the task is blocked until its scope changes', async () => {
  const { result, rerender, act } = await show('openai')
  await act(() => result.current.run(() => Promise.reject(new SetupError('models.noSecretStore'))))
  expect(result.current).toMatchObject({ busy: false, blocked: true, errorKey: 'models.noSecretStore' })
  // A new run clears the error but not `blocked`, which only a change of owner resets.
  await act(() => result.current.run(async () => result.current.setSuccess('Saved')))
  expect(result.current).toMatchObject({ blocked: true, errorKey: undefined, success: 'Saved' })
  await rerender('anthropic')
  expect(result.current).toMatchObject({ blocked: false, success: undefined })
})

test('a new scope begins afresh while the old action still runs, and never hears of it', async () => {
  const { result, rerender, act } = await show('openai')
  const old = Promise.withResolvers<void>()
  // Keeps the functions of the first render, which stay bound to the scope 'openai' after
  // `result.current` has moved on.
  const before = result.current
  let ended: Promise<void> | undefined
  // `void` hides the promise from `act`, which would otherwise wait for an action that ends only
  // further down.
  await act(() => void (ended = before.run(() => old.promise)))
  expect([before.isBusy(), result.current.busy]).toEqual([true, true])
  await rerender('anthropic')
  expect([result.current.isBusy(), result.current.busy]).toEqual([false, false])
  await act(async () => {
    old.reject(new Error('late'))
    await ended
    before.setSuccess('late')
  })
  expect(result.current).toMatchObject({ error: undefined, success: undefined })
  await act(() => result.current.run(() => Promise.reject(new Error('own'))))
  expect(result.current.errorKey).toBe('setup.failed')
})
