import { expect, test } from 'vitest'

import type { BrowserFrameMessage } from '#contract/browser/frames.ts'
import { Emitter } from '#platform/base/event.ts'
import type { ShellPort } from '#platform/shell/api.ts'
import { createChannel } from '#platform/shell/ports/port.ts'

import { decodeFrameWire, encodeFrameWire } from '../startup/frameWire.ts'
import { type BrowserFrameAck, createWindowFramePorts } from './framePorts.ts'

const botId = '6f1c2b1e-0a4d-4f0e-9a55-0d9f6f0c7a11'
const groupId = 'b2f4a3c6-7b0e-4f39-8a8f-2f1d0c5e9b22'
const frame = (seq: number, scope: { groupId?: string } = {}): BrowserFrameMessage => ({
  type: 'frame',
  botId,
  ...scope,
  tabId: 't1',
  seq,
  mimeType: 'image/jpeg',
  width: 800,
  height: 600,
  data: new Uint8Array([255, 216, seq]),
})

function setUp() {
  const navigated = new Emitter<void>()
  const offered: { scope: unknown; port: ShellPort; received: unknown[]; closed: boolean }[] = []
  const window = {
    destroyed: false,
    onNavigated: navigated.event,
    send(_channel: string, scope: unknown, port?: ShellPort) {
      const page = { scope, port: port!, received: [] as unknown[], closed: false }
      port!.onMessage((message) => void page.received.push(message))
      port!.onClose(() => void (page.closed = true))
      port!.start()
      offered.push(page)
    },
  }
  const ports = createWindowFramePorts(createChannel, window)
  const acks: BrowserFrameAck[] = []
  ports.onAck((ack) => void acks.push(ack))
  return { ports, window, navigated, offered, acks }
}

/** Messages of a port arrive after the code that posts them. */
const delivered = (): Promise<void> => new Promise((resolve) => void setImmediate(resolve))

test('each browser of a Bot has a port of its own, which only its own acknowledgements pass', async () => {
  const { ports, offered, acks } = setUp()
  expect(ports.send({ type: 'end', botId, reason: 'closed' })).toBe(true)
  expect(offered).toEqual([])
  for (const message of [frame(1), frame(2), frame(1, { groupId })]) expect(ports.send(message)).toBe(true)
  await delivered()
  expect(offered).toMatchObject([{ scope: { botId }, received: [frame(1), frame(2)] }, { scope: { botId, groupId }, received: [frame(1, { groupId })] }])

  const [own, inGroup] = offered
  own!.port.post({ type: 'ack', seq: 2 })
  for (const stray of [{ type: 'ack', seq: 2 }, { type: 'ack', seq: -1, groupId }, 'ack']) inGroup!.port.post(stray)
  inGroup!.port.post({ type: 'ack', seq: 1, groupId })
  await delivered()
  expect(acks).toEqual([{ botId, seq: 2 }, { botId, groupId, seq: 1 }])

  ports.send({ type: 'end', botId, reason: 'idle' })
  await delivered()
  expect(own).toMatchObject({ closed: true, received: [{}, {}, { type: 'end' }] })
  expect(inGroup!.closed).toBe(false)
})

test('a new document gets new ports, a closed window none', async () => {
  const { ports, window, navigated, offered } = setUp()
  ports.send(frame(1))
  navigated.fire()
  await delivered()
  expect(offered[0]!.closed).toBe(true)
  ports.send(frame(2))
  expect(offered).toHaveLength(2)
  ports.reset()
  window.destroyed = true
  expect(ports.send(frame(3))).toBe(false)
  expect(offered).toHaveLength(2)
})

test('a picture passes the socket as text, and one that is too large is dropped', () => {
  const sent: unknown = JSON.parse(JSON.stringify(encodeFrameWire(frame(7, { groupId }))))
  const message = decodeFrameWire(sent)
  expect(message).toMatchObject({ ...frame(7, { groupId }), data: expect.anything() })
  expect(message?.type === 'frame' && [...message.data]).toEqual([255, 216, 7])
  expect(decodeFrameWire({ ...frame(7), data: Buffer.alloc(524_289).toString('base64') })).toBeUndefined()
  expect(decodeFrameWire({ type: 'end', botId, reason: 'idle' })).toEqual({ type: 'end', botId, reason: 'idle' })
})
