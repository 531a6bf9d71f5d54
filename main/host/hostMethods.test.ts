/*
 * Runs host methods on a test host with a stubbed key ring and checks what the brain gets back,
 * what is logged and when the busy callback fires. setUp starts from a key ring that refuses to
 * encrypt or decrypt, and a test overrides just the parts it needs.
 */
import { expect, test, vi } from 'vitest'

import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { ShellSecrets } from '#platform/shell/api.ts'

import { serveTestHost } from './fixtures/host.ts'

/**
 * The message holds the secret itself, so the test below fails if the error's text reaches the
 * log.
 */
const refuse = () => Promise.reject(new Error('cannot keep "top secret"'))

const setUp = (secrets: Partial<ShellSecrets>) =>
  serveTestHost({ shell: { secrets: { isAvailable: async () => true, encrypt: refuse, decrypt: refuse, backend: 'keyring', ...secrets } } })

test.each<{ why: string; secrets: Partial<ShellSecrets>; available: boolean }>([
  { why: 'would keep it in the clear', secrets: { backend: 'basic_text', encrypt: async () => new Uint8Array(1) }, available: false },
  { why: 'fails', secrets: {}, available: true },
])('a secret goes nowhere when the key ring $why', async ({ secrets, available }) => {
  const { brain: connect, logged, host: { redactor } } = setUp(secrets)
  const brain = connect()
  expect(await brain.call('host.secrets.isAvailable')).toBe(available)
  const encrypted = brain.call('host.secrets.encrypt', { plain: 'top secret' })
  await expect(encrypted).rejects.toMatchObject({ code: RpcErrorCodes.secretsUnavailable, message: 'secrets_unavailable' })
  expect(JSON.stringify(logged)).not.toContain('top secret')
  expect(redactor.redact('It is top secret')).toBe('It is [REDACTED]')
})

test('the owner counts as busy from the first request to the end of the last', async () => {
  const busy = vi.fn()
  const brain = setUp({}).brain({ onBusyChange: busy })
  await Promise.all([brain.call('host.secrets.isAvailable'), brain.call('host.secrets.isAvailable')])
  // The calls overlap, so the running count goes 1, 2, 1, 0 and just the first and last steps are
  // told.
  expect(busy.mock.calls).toEqual([[true], [false]])
})
