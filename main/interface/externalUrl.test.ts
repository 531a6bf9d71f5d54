import { expect, test, vi } from 'vitest'

import { RpcError } from '#contract/rpc/errors.ts'

import { openExternalUrl } from './externalUrl.ts'

const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }

test.each(['file:///etc/passwd', 'javascript:alert(1)', 'mailto:a@example.com', 'https://name:secret@example.com', 'no address'])(
  '%s is never opened',
  async (text) => {
    const open = vi.fn()
    await expect(openExternalUrl(text, open, logger)).rejects.toThrow('External link unavailable')
    expect(open).not.toHaveBeenCalled()
  },
)

test('a web address is opened in its normal form, and only a coded failure passes unchanged', async () => {
  const open = vi.fn(async () => {})
  await openExternalUrl('HTTPS://Example.com/a b', open, logger)
  expect(open).toHaveBeenCalledWith('https://example.com/a%20b')

  const coded = new RpcError(-32001, 'gui_offline')
  await expect(openExternalUrl('https://example.com', () => Promise.reject(coded), logger)).rejects.toBe(coded)
  await expect(openExternalUrl('https://example.com', () => Promise.reject(new Error('secret path')), logger)).rejects.toThrow(/^External link unavailable$/)
})
