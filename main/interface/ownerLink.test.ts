import { expect, test, vi } from 'vitest'

import type { BackgroundConnection } from '../startup/connection.ts'
import { type ConnectionHooks, OwnerLink } from './ownerLink.ts'

const { signal } = new AbortController()

test('an owner is started for the loss for which somebody asked, and not for the next one', async () => {
  const link = new OwnerLink('/nowhere', '1')
  const connection: BackgroundConnection = {
    descriptor: { protocol: 1, instance: '', version: '1', endpoint: '', token: '', pid: 7, utilityPid: null },
    send: vi.fn(), sendAsync: vi.fn(), control: vi.fn(), close: vi.fn(),
  }
  let lose = (): void => {}
  const start = vi.fn(async (hooks: ConnectionHooks) => {
    lose = hooks.closed
    return connection
  })
  await link.connect(start, signal)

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
