/*
 * Drives OwnerLink with fake connections, so no owner process is involved in a successful attach.
 * The shared helper opens a first connection and keeps the `closed` hook it was given, which lets
 * a test drop the link at will. Each test then runs a repair and checks which way of opening was
 * used and what `waiting` was told.
 */
import { expect, test, vi } from 'vitest'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { OwnerState } from '../owner/ownerState.ts'
import type { BackgroundConnection } from '../startup/connection.ts'
import { type ConnectionHooks, OwnerLink } from './ownerLink.ts'

const { signal } = new AbortController()

/** A link to an owner that answers so. */
async function connect(control: BackgroundConnection['control'] = vi.fn()) {
  const link = new OwnerLink('/nowhere', '1')
  const connection: BackgroundConnection = {
    descriptor: { protocol: 1, instance: '', version: '1', endpoint: '', token: '', pid: 7, utilityPid: null },
    send: vi.fn(), sendAsync: vi.fn(), control, close: vi.fn(),
  }
  let lose = (): void => {}
  const start = vi.fn(async (hooks: ConnectionHooks) => {
    // Overwritten at each opening, so `lose` hits the newest connection; OwnerLink ignores the
    // hook of a replaced one.
    lose = hooks.closed
    return connection
  })
  await link.connect(start, signal)
  return { link, start, lose: () => lose() }
}

test('an owner is started for the loss for which somebody asked, and not for the next one', async () => {
  const { link, start, lose } = await connect()
  lose()
  link.tryNext((hooks) => {
    // Pressed twice.
    link.tryNext(start)
    return start(hooks)
  })
  await link.repair({ waiting: vi.fn(), attached: vi.fn() })
  expect([link.disconnected, start.mock.calls.length]).toEqual([false, 2])

  lose()
  await new Promise<void>((resolve) => {
    link.repair({ waiting: () => resolve(), attached: async () => resolve() }).catch(() => {})
  })
  await link.stopRepair()
  expect(start).toHaveBeenCalledTimes(2)
})

test('an owner that somebody had started while one was looked for is hoped for', async () => {
  const { link, start, lose } = await connect()
  lose()
  let now = 0
  // Each reading is a minute later, so the absence limit is already exceeded after the first try
  // and only the stored way can give hope.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 60_000))
  const waiting = vi.fn()
  const repaired = link.repair({ waiting, attached: vi.fn() })
  link.tryNext(start)
  await repaired
  clock.mockRestore()
  expect(waiting.mock.calls).toEqual([[true]])
})

test('an owner whose brain has given up is no reason to hope, until somebody has brought the brain back', async () => {
  const owner = new OwnerState('linux', { instance: crypto.randomUUID(), version: '1' })
  const { link, start, lose } = await connect(async ({ type }) => {
    if (type === 'attach' && owner.lifecycle !== 'ready') throw new RpcError(RpcErrorCodes.closed, 'background_control_failed')
    return owner.record(0)
  })
  lose()
  link.tryNext(start)
  const hopes: boolean[] = []
  const waiting = (hopeful: boolean): void => {
    hopes.push(hopeful)
    // The first refusal reports hope and makes the brain fail; the second reports none and makes
    // it ready, so the third attach succeeds.
    owner.brainChanged(hopeful ? 'failed' : 'ready', undefined)
  }
  await link.repair({ waiting, attached: vi.fn() })
  expect(hopes).toEqual([true, false])
})
