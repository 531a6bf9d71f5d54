/*
 * Starts a command that exits at once five times through one OwnerProcess. Four starts are still
 * tolerated and the fifth sets keepsEnding, while patientUntil stays tied to the first start,
 * hence one value in the set.
 */
import { expect, test, vi } from 'vitest'

import { OwnerProcess } from './ownerProcess.ts'

test('an owner that ends at once again and again gets no new patience with each start', async () => {
  const ended = vi.fn()
  const command = { file: process.execPath, args: ['--version'] }
  const owner = new OwnerProcess({ command, env: process.env, signal: undefined, started: () => {}, ended })
  const patience = new Set<number>()
  for (let start = 1; start <= 5; start++) {
    expect(owner.keepsEnding).toBe(false)
    await owner.start()
    patience.add(owner.patientUntil)
    await vi.waitFor(() => expect(ended).toHaveBeenCalledTimes(start), { timeout: 10_000 })
  }
  expect(owner.keepsEnding).toBe(true)
  expect(patience.size).toBe(1)
})
