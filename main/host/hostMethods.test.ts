import { expect, test, vi } from 'vitest'

import { HostMethods } from '#contract/host/methods.ts'
import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import type { ShellSecrets } from '#platform/shell/api.ts'
import { createChannel } from '#platform/shell/ports/port.ts'

import { utilityPort } from '../brain/process/utilityPort.ts'
import { createRedactor } from '../log/redactor.ts'
import { registerHostRpc, type HostServices } from './hostMethods.ts'
import { createSecureStorage } from './secrets/secureStorage.ts'

const refuse = () => Promise.reject(new Error('cannot keep "top secret"'))

function setUp(secrets: Partial<ShellSecrets>) {
  const [brain, owner] = createChannel()
  const logged: unknown[] = []
  const log = (entry: unknown) => void logged.push(entry)
  const logger = { info: log, warn: log, error: log }
  const redactor = createRedactor()
  const busy = vi.fn()
  const store = { isAvailable: async () => true, encrypt: refuse, decrypt: refuse, backend: 'keyring', ...secrets }
  registerHostRpc(utilityPort(owner), {
    logger,
    redactor,
    storage: createSecureStorage(store, logger, { platform: 'linux' }),
    onBusyChange: busy,
  } as Partial<HostServices> as HostServices)
  return { brain: createPeer(utilityPort(brain), { methods: HostMethods, events: {} }), logged, redactor, busy }
}

test.each<{ why: string; secrets: Partial<ShellSecrets>; available: boolean }>([
  { why: 'would keep it in the clear', secrets: { backend: 'basic_text', encrypt: async () => new Uint8Array(1) }, available: false },
  { why: 'fails', secrets: {}, available: true },
])('a secret goes nowhere when the key ring $why', async ({ secrets, available }) => {
  const { brain, logged, redactor } = setUp(secrets)
  expect(await brain.call('host.secrets.isAvailable')).toBe(available)
  const encrypted = brain.call('host.secrets.encrypt', { plain: 'top secret' })
  await expect(encrypted).rejects.toMatchObject({ code: RpcErrorCodes.secretsUnavailable, message: 'secrets_unavailable' })
  expect(JSON.stringify(logged)).not.toContain('top secret')
  expect(redactor.redact('It is top secret')).toBe('It is [REDACTED]')
})

test('the owner counts as busy from the first request to the end of the last', async () => {
  const { brain, busy } = setUp({})
  await Promise.all([brain.call('host.secrets.isAvailable'), brain.call('host.secrets.isAvailable')])
  expect(busy.mock.calls).toEqual([[true], [false]])
})
