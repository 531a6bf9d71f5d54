/*
 * Drives the page's business port with real channels and a recorded window, owner and status.
 * `setUp` plays both neighbours: `sent` holds what goes to the owner, `toPage` what the window is
 * told, and `ports` the page's ends with what they received. Because ports deliver later, the
 * tests wait for `delivered` before they look at messages.
 */
import { expect, test, vi } from 'vitest'

import type { BackgroundStatus } from '#contract/wire/status.ts'
import type { ShellPort } from '#platform/shell/api.ts'
import { createChannel } from '#platform/shell/ports/port.ts'

import { createGuiBusiness } from './business.ts'

function setUp(status: BackgroundStatus['state']) {
  // Kept in an object so that a test can change the status midway. The change has no effect until
  // `statusChanged` or `ready` reads it.
  const current = { status }
  const sent: { kind: string; message?: unknown }[] = []
  const toPage: { channel: string; value: unknown }[] = []
  const ports: { port: ShellPort; received: unknown[]; closed: boolean }[] = []
  const ready = vi.fn()
  const business = createGuiBusiness({
    createChannel,
    window: {
      destroyed: false,
      send(channel, value, port) {
        toPage.push({ channel, value })
        // A status event comes without a port; what follows plays the page taking hold of its end.
        if (!port) return
        const page = { port, received: [] as unknown[], closed: false }
        port.onMessage((message) => void page.received.push(message))
        port.onClose(() => void (page.closed = true))
        port.start()
        ports.push(page)
      },
    },
    send: (message) => void sent.push(message),
    status: () => current.status,
    ready,
    failed: vi.fn(),
  })
  const request = { jsonrpc: '2.0', id: 'page-id', method: 'settings.get' }
  return { business, current, sent, toPage, ports, ready, request }
}

/** Messages of a port arrive after the code that posts them. */
const delivered = (): Promise<void> => new Promise((resolve) => void setImmediate(resolve))

/**
 * A status event gives its state, while the message that carries a port has no `params` and shows
 * up as 'port'.
 */
const states = (toPage: { value: unknown }[]): unknown[] =>
  toPage.map(({ value }) => (value as { params?: { payload: { state: string } } }).params?.payload.state ?? 'port')

test('the page gets a port when the brain is ready, and another when it is again', async () => {
  const { business, current, sent, toPage, ports, ready, request } = setUp('starting')
  business.ready()
  expect(states(toPage)).toEqual(['starting'])
  expect(business.available).toBe(false)

  current.status = 'ready'
  business.statusChanged()
  // The port goes out before the 'ready' status, so a page that hears 'ready' already has its way
  // to the brain.
  expect(states(toPage)).toEqual(['starting', 'port', 'ready'])
  expect(ready).toHaveBeenCalledTimes(1)
  ports[0]!.port.post(request)
  await delivered()
  // The request goes to the owner under an id of its own. The answer must use that id, and the
  // page gets it back under 'page-id'.
  const [forwarded] = sent as { message: { id: string } }[]
  business.receive({ jsonrpc: '2.0', method: 'bots.changed', params: { seq: 1, payload: {} } })
  business.receive({ jsonrpc: '2.0', id: forwarded!.message.id, result: 5 })
  await delivered()
  expect(ports[0]!.received).toEqual([
    { jsonrpc: '2.0', method: 'bots.changed', params: { seq: 1, payload: {} } },
    { jsonrpc: '2.0', id: 'page-id', result: 5 },
  ])

  // A stopped brain is shown to the page as 'starting'. It is `statusChanged` that closes the port
  // here, since `disconnected` only settles the queue.
  current.status = 'stopped'
  business.disconnected()
  business.statusChanged()
  await delivered()
  expect(ports[0]!.closed).toBe(true)
  expect(states(toPage).at(-1)).toBe('starting')
  current.status = 'ready'
  business.statusChanged()
  expect(ports).toHaveLength(2)
})

test('nothing of an old document reaches the next one', async () => {
  const { business, sent, ports, request } = setUp('ready')
  business.ready()
  ports[0]!.port.post(request)
  await delivered()
  // Closes the port and changes the document id, so the answer sent below under the old request's
  // id finds no page to go to.
  business.reloading()
  expect(business.available).toBe(false)
  business.ready()
  const [old] = sent as { message: { id: string } }[]
  business.receive({ jsonrpc: '2.0', id: old!.message.id, result: 'late' })
  await delivered()
  expect(ports[0]).toMatchObject({ closed: true, received: [] })
  expect(ports[1]).toMatchObject({ closed: false, received: [] })
})

test('a lost owner answers what the page still waits for', async () => {
  const { business, ports, request } = setUp('ready')
  business.ready()
  ports[0]!.port.post(request)
  await delivered()
  // No `statusChanged` follows, so the port is still open and can carry the error for the pending
  // request.
  business.disconnected()
  await delivered()
  expect(ports[0]!.received).toEqual([{ jsonrpc: '2.0', id: 'page-id', error: { code: -32001, message: 'GUI transport closed' } }])
})
