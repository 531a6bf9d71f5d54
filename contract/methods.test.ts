/*
 * Holds the joined tables of methods and events to rules that span several areas: how names look,
 * that no name is defined twice, and which parameters may stand together. Everything runs through
 * the schemas' own parsing, without a handler or a connection. Two tests also compare the tables
 * of the core with the full ones, since the same name can accept different data on either side.
 */
import { describe, expect, it } from 'vitest'

import { EventEnvelopeSchema, Events } from './events.ts'
import { KernelEventEnvelopeSchema, KernelMethods } from './kernel.ts'
import { Methods } from './methods.ts'
import { tablesOfEvents, tablesOfMethods } from './tablesByName.generated.ts'

const id = '1f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f90'

// A name needs at least two parts made of letters only, each starting in lower case: "chat.send"
// passes, "chat" or "chat.Send" would be listed as a failure.
it('names every method and event by its area', () => {
  const names = [...Object.keys(Methods), ...Object.keys(Events)]
  expect(names.filter((name) => !/^[a-z][A-Za-z]*(?:\.[a-z][A-Za-z]*)+$/.test(name))).toEqual([])
})

// Looks at the separate tables because a joined object holds each key once and would hide a
// duplicate. Methods and events share one list, so a method may not carry an event's name either.
it('says everything in one table only', () => {
  const names = [...Object.values(tablesOfMethods), ...Object.values(tablesOfEvents)].flatMap((table) => Object.keys(table))
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([])
})

// Six attachments fit the core's result but not the outer one, so a result that the core accepts
// can still fail at the boundary.
it('allows fewer attachments at the boundaries than in the core', () => {
  const file = { id, kind: 'file', name: 'a.txt', mimeType: 'text/plain', size: 1 }
  const sent = { userMessageId: id, assistantMessageId: id, runId: id, attachments: Array.from({ length: 6 }, () => file) }
  expect(KernelMethods['chat.send'].result.safeParse(sent).success).toBe(true)
  expect(Methods['chat.send'].result.safeParse(sent).success).toBe(false)
})

const topic = { botId: id, conversationId: id }
const direct = { conversationKey: `dm:${id}` }
const group = { conversationKey: `group:${id}` }

// Each row pairs parameters that must pass with close variants that must not. For example, a diff
// of scope "turn" needs a runId while "uncommitted" refuses one, and a group conversation takes no
// topicId.
it.each<[keyof typeof Methods, valid: readonly unknown[], invalid: readonly unknown[]]>([
  ['changes.status', [{ ...direct, topicId: id }, group], [{ ...group, topicId: id }, { ...group, limit: 2001 }, { ...group, cursor: 'a\nb' }]],
  ['changes.diff', [{ ...direct, path: 'a', scope: 'turn', runId: id }], [{ ...direct, path: 'a', scope: 'turn' }, { ...direct, path: 'a', scope: 'uncommitted', runId: id }]],
  ['changes.turn', [{ runId: id }, direct], [{ ...direct, runId: id }, {}]],
  ['execution.collection.change', [
    { ...topic, kind: 'plan', action: 'archive', expectedVersion: 0 },
    { ...topic, kind: 'task', action: 'delete', id, expectedVersion: 1 },
  ], [{ ...topic, kind: 'plan', action: 'restore', expectedVersion: 0 }, { ...topic, kind: 'task', action: 'archive', expectedVersion: 0 }]],
  ['drafts.resolve', [{ approvalId: id, action: 'send', content: 'x' }], [{ approvalId: id, action: 'discard', rememberTool: true }]],
  ['grants.list', [{ botId: id }], [{ botId: id, groupId: id }]],
  ['approvals.resolve', [{ id, decision: 'allow', remember: false, rememberSecrets: ['A', 'B'] }], [{ id, decision: 'allow', remember: false, rememberSecrets: ['A', 'A'] }]],
  ['runs.retry', [{ ...topic, source: 'dm', failedRunId: id, thinkingLevel: 'low' }], [{ ...topic, source: 'subtask', failedRunId: id, taskId: id, expectedVersion: 1, thinkingLevel: 'low' }]],
  ['groups.append', [{ ...topic, groupId: id, requestId: id, runId: id, mode: 'steer', text: 'x' }], [{ ...topic, groupId: id, requestId: id, runId: id, mode: 'steer', text: ' ' }]],
])('%s takes what belongs together', (method, valid, invalid) => {
  // Both lists are judged in one comparison, so a failure shows by its position which example was
  // decided wrongly.
  const accepts = (params: unknown) => Methods[method].params.safeParse(params).success
  expect([valid.map(accepts), invalid.map(accepts)]).toEqual([valid.map(() => true), invalid.map(() => false)])
})

// After the tool's name come a colon, exactly one space and a detail on a single line. A detail of
// 41 characters is already too long. The rest of the item is valid, so the step alone decides.
it.each([
  ['read_file', true], ['read_file: notes.md', true], ['Read', false], ['read_file:  a', false], ['a: b\nc', false], [`a: ${'x'.repeat(41)}`, false],
])('an island shows the step %j: %s', (step, isValid) => {
  const item = { key: 'a', botId: id, botName: 'A', avatar: { shape: 'a', color: 'a', eyes: 'a', image: null }, kind: 'chat', title: null }
  const target = { botId: id, tab: 'details' }
  const items = [{ ...item, startedAt: new Date().toISOString(), target, step }]
  expect(Events['runtime.liveActivity'].safeParse({ items }).success).toBe(isValid)
})

// The base envelope must stay valid: the refusals below change one thing in it and would prove
// nothing if it failed by itself.
describe('an event’s envelope', () => {
  const envelope = { jsonrpc: '2.0', method: 'brain.status', params: { seq: 1, payload: { state: 'ready' } } }
  it('carries the payload of its event', () => {
    expect(EventEnvelopeSchema.parse(envelope)).toEqual(envelope)
  })
  // The fault is spread over the envelope only at the top level, so a changed seq or payload has
  // to bring its whole params along. "toString" is there because every plain object inherits it,
  // and a careless lookup by name would find it.
  it.each([
    { id: 1 },
    { method: 'brain.other' },
    { method: 'toString' },
    { params: { seq: 0, payload: { state: 'ready' } } },
    { params: { seq: 1, payload: { state: 'asleep' } } },
  ])('is refused with %j', (fault) => {
    expect(EventEnvelopeSchema.safeParse({ ...envelope, ...fault }).success).toBe(false)
  })
  // The same envelope passes the full schema and fails the core's, which shows that the refusal
  // comes from the event's name and not its shape.
  it('of a capability is none of the core’s', () => {
    const changed = { ...envelope, method: 'providers.changed', params: { seq: 1, payload: {} } }
    expect(EventEnvelopeSchema.safeParse(changed).success).toBe(true)
    expect(KernelEventEnvelopeSchema.safeParse(changed).success).toBe(false)
  })
})
