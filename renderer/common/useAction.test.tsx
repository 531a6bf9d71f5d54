/*
 * Renders `useAction` by itself in a browser and drives it through `result.current`. One test
 * makes two runs collide and then feeds several failures through the same hook; the other unmounts
 * the component while an operation is pending.
 */
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { useAction } from './useAction.ts'

test('one operation runs at a time, and its failure stands until the next one', async () => {
  const { result, act } = await renderHook(useAction)
  const answer = Promise.withResolvers<string>()
  const second = vi.fn<() => Promise<string>>()
  await act(async () => {
    // Both runs start before React can render again, so `busy` is still false for the second; the
    // `running` ref is what turns it away.
    const runs = [result.current.run(() => answer.promise), result.current.run(second)]
    answer.resolve('done')
    expect(await Promise.all(runs)).toEqual(['done', undefined])
  })
  expect(second).not.toHaveBeenCalled()

  const failures = [
    [new RpcError(RpcErrorCodes.timeout, 'RPC timed out'), 'workspace.actionUncertain'],
    [new DOMException('Too late', 'TimeoutError'), 'workspace.actionUncertain'],
    [new RpcError(RpcErrorCodes.internal, 'no_model'), 'errors.no_model'],
    [new Error('broken'), 'workspace.failed'],
  ] as const
  for (const [failure, key] of failures) {
    await act(() => result.current.run(() => Promise.reject(failure)))
    expect(result.current).toMatchObject({ busy: false, error: key })
  }
  // A `describe` that gives undefined keeps a failure silent, and the start of this run has
  // already cleared the previous 'workspace.failed'.
  await act(() => result.current.run(() => Promise.reject(new Error('ignored')), () => undefined))
  expect(result.current.error).toBeUndefined()
})

test('what runs is aborted with its component, and its result dropped', async () => {
  const { result, unmount } = await renderHook(useAction)
  const describe = vi.fn(() => undefined)
  // Aborting resolves this promise instead of rejecting it, so 'late' gets as far as the check
  // after `await operation(signal)`.
  const outcome = result.current.run((signal) => new Promise((resolve) => signal.addEventListener('abort', () => resolve('late'))), describe)
  await unmount()
  await expect(outcome).resolves.toBeUndefined()
  await expect(result.current.run(async () => 'after')).resolves.toBeUndefined()
  expect(describe).not.toHaveBeenCalled()
})
