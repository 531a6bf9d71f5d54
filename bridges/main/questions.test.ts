/*
 * Tests `Questions` with stubs in place of the shell's `request`: which questions reach the
 * process, what comes back, and how many may wait at once.
 */
import { expect, test, vi } from 'vitest'

import { Questions } from './questions.ts'

const state = { state: 'ready', startedAt: null, uptimeMs: 1, restartCount: 0, at: '2026-01-02T03:04:05.678Z' }

test('only what both sides agree on passes', async () => {
  const request = vi.fn<(channel: string, value?: unknown) => Promise<unknown>>(async () => ({ ok: true, result: state }))
  const questions = new Questions({ request })
  const ask = (method: string, params?: unknown) => questions.answer({ ask: 'background', method, params })

  expect(await ask('background.state')).toEqual({ ok: true, result: state })
  // None of these may pass: parameters where none belong, a name that objects merely inherit, an
  // unknown preference, and a restart without its action.
  for (const [method, params] of [['background.state', { x: 1 }], ['toString'], ['background.preferences', { unknown: true }], ['app.restart', {}]] as const) {
    expect(await ask(method, params)).toBeUndefined()
  }
  // The one call is that of the valid question; the four others ended before the process was
  // asked.
  expect(request).toHaveBeenCalledTimes(1)

  // One field too many is enough for a result to be refused.
  request.mockResolvedValueOnce({ ok: true, result: { ...state, extra: 1 } })
  expect(await ask('background.state')).toEqual({ ok: false, message: 'background_request_failed' })
  request.mockResolvedValueOnce({ ok: false, code: -32001, message: 'background_unavailable' })
  expect(await ask('background.state')).toEqual({ ok: false, message: 'background_request_failed' })
})

test.each([
  ['http://proxy.example:8080', 'http://proxy.example:8080'],
  ['socks5://proxy.example:1080', null],
  ['http://proxy.example:8080/path', null],
])('the system proxy %s', async (answer, proxy) => {
  expect(await new Questions({ request: async () => answer }).answer({ ask: 'system-proxy' })).toEqual({ ok: true, result: proxy })
})

test('a seventeenth background request finds nobody until another has ended', async () => {
  const waiting: ((answer: unknown) => void)[] = []
  const questions = new Questions({ request: () => new Promise((resolve) => void waiting.push(resolve)) })
  const ask = () => questions.answer({ ask: 'background', method: 'background.restart' })
  // Each call runs up to its request without a pause, so 16 are counted before the next one asks.
  const asked = Array.from({ length: 16 }, ask)
  expect(await ask()).toBeUndefined()
  waiting[0]!({ ok: true, result: { status: 'requested' } })
  // Once this answer is there, its place has been given back.
  await asked[0]
  void ask()
  // The 16 first requests and the last one; the refused one never got this far.
  expect(waiting).toHaveLength(17)
})
