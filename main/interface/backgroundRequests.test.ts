/*
 * Sends the import decision through a captured channel handler, as a main frame would, and checks
 * that focus matters for accepting an offer but not for turning it down.
 */
import { expect, test, vi } from 'vitest'

import type { ShellWindow } from '#platform/shell/api.ts'

import { serveBackgroundRequests } from './backgroundRequests.ts'

type Handler = Parameters<ShellWindow['handle']>[1]

test('an offered provider is applied only from a window in front, and dropped from any', async () => {
  let handler: Handler | undefined
  let inFront = false
  const control = vi.fn(async () => ({ ok: true }))
  serveBackgroundRequests({
    window: {
      handle(_channel, given) {
        handler = given
        return vi.fn()
      },
    },
    control,
    inFront: () => inFront,
    restart: vi.fn(),
    stopService: vi.fn(),
  })
  const id = crypto.randomUUID()
  const decide = (botIds: string[] | null) =>
    handler?.({ method: 'desktop.providerImport.resolve', params: { id, botIds } }, { mainFrame: true, url: '' })

  // With `inFront` false and bot ids given, the handler throws before it calls `control`, so the
  // owner learns nothing of the attempt.
  expect(await decide([id])).toMatchObject({ ok: false })
  expect(control).not.toHaveBeenCalled()
  // A null `botIds` turns the offer down, which skips the focus check.
  expect(await decide(null)).toEqual({ ok: true, result: { ok: true } })
  inFront = true
  expect(await decide([id])).toEqual({ ok: true, result: { ok: true } })
  expect(control).toHaveBeenLastCalledWith({ type: 'provider-import-decide', decision: { id, botIds: [id] } })
})
