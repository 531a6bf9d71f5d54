import { describe, expect, it } from 'vitest'

import { EventEnvelopeSchema, Events } from './events.ts'
import { KernelEventEnvelopeSchema, KernelMethods } from './kernel.ts'
import { Methods } from './methods.ts'
import { tablesOfEvents, tablesOfMethods } from './tablesByName.generated.ts'

const id = '1f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f90'

it('names every method and event by its area', () => {
  const names = [...Object.keys(Methods), ...Object.keys(Events)]
  expect(names.filter((name) => !/^[a-z][A-Za-z]*(?:\.[a-z][A-Za-z]*)+$/.test(name))).toEqual([])
})

it('says everything in one table only', () => {
  const names = [...Object.values(tablesOfMethods), ...Object.values(tablesOfEvents)].flatMap((table) => Object.keys(table))
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([])
})

it('allows fewer attachments at the boundaries than in the core', () => {
  const file = { id, kind: 'file', name: 'a.txt', mimeType: 'text/plain', size: 1 }
  const sent = { userMessageId: id, assistantMessageId: id, runId: id, attachments: Array.from({ length: 6 }, () => file) }
  expect(KernelMethods['chat.send'].result.safeParse(sent).success).toBe(true)
  expect(Methods['chat.send'].result.safeParse(sent).success).toBe(false)
})

describe('an event’s envelope', () => {
  const envelope = { jsonrpc: '2.0', method: 'brain.status', params: { seq: 1, payload: { state: 'ready' } } }
  it('carries the payload of its event', () => {
    expect(EventEnvelopeSchema.parse(envelope)).toEqual(envelope)
  })
  it.each([
    { id: 1 },
    { method: 'brain.other' },
    { method: 'toString' },
    { params: { seq: 0, payload: { state: 'ready' } } },
    { params: { seq: 1, payload: { state: 'asleep' } } },
  ])('is refused with %j', (fault) => {
    expect(EventEnvelopeSchema.safeParse({ ...envelope, ...fault }).success).toBe(false)
  })
  it('of a capability is none of the core’s', () => {
    const changed = { ...envelope, method: 'providers.changed', params: { seq: 1, payload: {} } }
    expect(EventEnvelopeSchema.safeParse(changed).success).toBe(true)
    expect(KernelEventEnvelopeSchema.safeParse(changed).success).toBe(false)
  })
})
