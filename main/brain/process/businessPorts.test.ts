/*
 * Checks that the router joins three sources into one port without mixing up who asked, who may
 * call what and who hears which event. Firing a message into a fake port plays a call from that
 * source, and its array records what the router posts back. The listener on the router keeps each
 * admitted message with the origin it ran under, so a test can follow a request in and its answer
 * out again.
 */
import { AsyncLocalStorage } from 'node:async_hooks'

import { expect, test } from 'vitest'

import type { RpcMessage } from '#contract/rpc/frames.ts'
import { Emitter } from '#platform/base/event.ts'

import { businessPorts } from './businessPorts.ts'
import type { RequestSource } from './runtime.types.ts'

function source() {
  const requests = new Emitter<unknown>()
  const received: RpcMessage[] = []
  return { port: { post: (message: RpcMessage) => void received.push(message), onMessage: requests.event }, ask: requests.fire.bind(requests), received }
}

function setUp() {
  const [renderer, main, acp] = [source(), source(), source()]
  const origin = new AsyncLocalStorage<RequestSource>()
  const router = businessPorts(renderer.port, main.port, acp.port, (from, action) => origin.run(from, action))
  const served: { message: unknown; origin: RequestSource }[] = []
  // The listener learns the origin only from the async storage that `runAs` fills; for the
  // renderer it stays undefined.
  router.onMessage((message) => served.push({ message, origin: origin.getStore() }))
  return { sources: { renderer, main, acp }, router, served }
}

test('each source gets its own answers, whatever ids the others use', () => {
  const { sources, router, served } = setUp()
  // The same id 7 from all three must not collide: the router rewrites it to a string that names
  // the source, such as desktop:["renderer",7].
  for (const { ask } of Object.values(sources)) ask({ jsonrpc: '2.0', id: 7, method: 'settings.get' })
  sources.renderer.ask({ jsonrpc: '2.0', id: null, method: 'settings.get' })
  expect(served.map(({ origin }) => origin)).toEqual([undefined, 'desktop-main', 'acp', undefined])

  for (const { message } of served) router.post({ ...(message as { jsonrpc: '2.0'; id: string }), result: 1 })
  // The spread leaves the request's method in each answer, so only the id and the result are
  // compared.
  const answer = (id: number | null) => expect.objectContaining({ id, result: 1 })
  expect(sources.renderer.received).toEqual([answer(7), answer(null)])
  expect(sources.main.received).toEqual([answer(7)])
  expect(sources.acp.received).toEqual([answer(7)])

  // The first isn't JSON after its prefix, the second names an unknown source and the third isn't
  // a string, so none finds a way back.
  router.post({ jsonrpc: '2.0', id: 'desktop:nonsense', result: 1 })
  router.post({ jsonrpc: '2.0', id: 'desktop:["nobody",1]', result: 1 })
  router.post({ jsonrpc: '2.0', id: 1, result: 1 })
  expect(sources.main.received).toHaveLength(1)
})

test.each([
  ['renderer', 'chat.send', true],
  ['renderer', 'providerImport.stage', false],
  ['main', 'providerImport.stage', true],
  ['main', 'chat.send', false],
  ['acp', 'chat.send', true],
  ['acp', 'bots.remove', false],
] as const)('%s may call %s: %s', (name, method, allowed) => {
  const { sources, served } = setUp()
  const { ask, received } = sources[name]
  ask({ jsonrpc: '2.0', id: 1, method })
  // A refused notification has no id to answer, so two refused calls give one refusal.
  ask({ jsonrpc: '2.0', method })
  // An editor's agent must hear what became of everything it asks.
  expect(served).toHaveLength(allowed ? (name === 'acp' ? 1 : 2) : 0)
  const refusal = { jsonrpc: '2.0', id: 1, error: { code: -32601, message: 'desktop_method_unavailable' } }
  expect(received).toEqual(allowed ? [] : [refusal])
})

test('events go to those who follow them, and nonsense is answered', () => {
  const { sources, router } = setUp()
  const { renderer, main, acp } = sources
  // topics.changed is on neither the owner's nor the agent's list, so only the renderer, which
  // wants everything, hears it.
  for (const method of ['settings.changed', 'chat.delta', 'topics.changed']) router.post({ jsonrpc: '2.0', method })
  const methods = [renderer, main, acp].map(({ received }) => received.map((message) => 'method' in message && message.method))
  expect(methods).toEqual([['settings.changed', 'chat.delta', 'topics.changed'], ['settings.changed'], ['chat.delta']])

  acp.ask({ method: 'chat.send' })
  expect(acp.received.at(-1)).toEqual({ jsonrpc: '2.0', id: null, error: { code: -32600, message: 'invalid_desktop_request' } })
})
