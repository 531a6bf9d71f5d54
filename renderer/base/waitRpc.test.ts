/*
 * Checks the three ways a wait can go under one shared signal: the operation settles first, the
 * signal ends it midway, or the signal was over before the start.
 */
import { expect, test, vi } from 'vitest'

import { waitRpc } from './waitRpc.ts'

test('waiting ends with the operation or with the signal, whichever comes first', async () => {
  const ending = new AbortController()
  await expect(waitRpc(() => Promise.resolve(1), ending.signal)).resolves.toBe(1)
  const waiting = waitRpc(() => new Promise(() => {}), ending.signal)
  ending.abort(new Error('over'))
  await expect(waiting).rejects.toThrow('over')
  const operation = vi.fn()
  await expect(waitRpc(operation, ending.signal)).rejects.toThrow('over')
  expect(operation).not.toHaveBeenCalled()
})
