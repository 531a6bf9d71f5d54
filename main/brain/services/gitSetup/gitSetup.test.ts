/*
 * Drives `GitSetup` with a made-up version lookup and installer, whose endings the test sets off
 * by hand, to follow the states from missing to available.
 */
import { expect, test } from 'vitest'

import { GitSetup } from './gitSetup.ts'

const facts = { installer: 'package', command: 'get git', manualCommand: 'sudo get git' } as const

test('Git is installed once, however many ask, and a refusal is told until somebody tries again', async () => {
  let version: string | undefined
  const endings: ((outcome: 'installed' | 'denied') => void)[] = []
  const install = (): Promise<'installed' | 'denied'> => new Promise((resolve) => endings.push(resolve))
  const setup = new GitSetup(async () => version, async () => ({ facts, install }))
  expect(await setup.status()).toEqual({ state: 'missing', ...facts })
  // Both calls see `missing` before either begins; the second look at `#installingSince`, after
  // the awaits, keeps the installer from running twice.
  expect(await Promise.all([setup.install(), setup.install()])).toEqual(Array(2).fill({ state: 'installing', ...facts }))
  expect([await setup.install(), endings.length]).toEqual([{ state: 'installing', ...facts }, 1])
  endings[0]?.('denied')
  expect(await setup.status()).toEqual({ state: 'failed', reason: 'denied', ...facts })
  await setup.install()
  endings[1]?.('installed')
  // An outcome of `installed` alone leaves the state at `installing`; only a version that is found
  // makes it `available`.
  version = '2.50.0'
  expect([await setup.status(), await setup.install()]).toEqual(Array(2).fill({ state: 'available', version }))
})

test('where the program can install nothing, it says what the person can do', async () => {
  const manual = { installer: 'manual', manualCommand: 'sudo get git' } as const
  const setup = new GitSetup(async () => undefined, async () => ({ facts: manual }))
  expect(await setup.install()).toEqual({ state: 'failed', reason: 'no_elevation', ...manual })
  // Without an installer the state is `unsupported`, which `install` hands back unchanged.
  expect(await new GitSetup(async () => undefined, async () => undefined).install()).toEqual({ state: 'unsupported' })
})
