/*
 * Puts drafts on top of inserted approval rows and drives them through claim, beginDispatch,
 * finish and recover, reading back both the stored state and the run's event log. The approval has
 * to come first, since a draft takes its bot, topic, expiry and card from it. The store, the scope
 * and the run are shared variables that are set anew before each test, and the helpers work on
 * whatever they hold then.
 */
import { randomUUID } from 'node:crypto'

import { beforeEach, expect, test } from 'vitest'

import type { DraftMetadata } from '#contract/drafts/draft.ts'
import { RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow } from '../testStore.ts'
import type { DraftPayload } from './draftPayload.ts'

const digest = (letter: string): string => letter.repeat(64)
const connectorId = randomUUID()
/**
 * The length is the 2 bytes of the payload's 'hi', but the digest is just a repeated letter:
 * create stores both as given and doesn't compute them from the content.
 */
const metadata: DraftMetadata = {
  identity: 'user',
  target: '#team',
  connectorId,
  tool: 'post',
  revision: 1,
  catalogVersion: 1,
  contentDigest: digest('a'),
  contentLength: 2,
  editable: true,
  canRememberTarget: false,
}
const payload: DraftPayload = {
  args: { channel: 'team', options: [{ silent: true }] },
  content: 'hi',
  contentField: 'text',
  snapshotDigest: digest('1'),
  definitionDigest: digest('2'),
  targetDigest: digest('3'),
}
const inHours = (hours: number): string => new Date(Date.now() + hours * 3_600_000).toISOString()

let store: Store
let scope: { botId: string; conversationId: string }
let runId: string
beforeEach((test) => {
  store = createTestStore(test)
  const botId = createBot(store).id
  scope = { botId, conversationId: store.topics.create({ botId }).id }
  runId = createRun(store, scope).id
})

/**
 * The dates and the call id belong to the approval, so they are taken out before the rest
 * overrides the payload. The request must carry the metadata, because a view reads its card from
 * there and lays the digest and length of the draft's own row over it.
 */
function draft({ expiresAt = inHours(1), createdAt = inHours(0), toolCallId = 'call', ...parts }: Partial<DraftPayload> & { expiresAt?: string; createdAt?: string; toolCallId?: string } = {}): string {
  const id = insertRow(store, 'approvals', {
    bot_id: scope.botId, conversation_id: scope.conversationId, run_id: runId, tool_call_id: toolCallId,
    request: JSON.stringify({ title: 'Send?', draft: metadata }), created_at: createdAt, expires_at: expiresAt,
  })
  store.drafts.create(id, metadata, { ...payload, ...parts })
  return id
}
const send = (id: string): void => store.drafts.claim(id, 'send', 'hi!', digest('b'), true)
const statusOf = (id: string) => store.drafts.get(id)?.view.status
const approvalOf = (id: string) => store.database.get('SELECT status FROM approvals WHERE id = ?', id)
const events = (prefix: string) => store.runEvents.after(0, 500, prefix).map(({ kind, payload: facts }) => [kind, facts])

test('a draft is decided once, dispatched once and has one outcome', () => {
  const id = draft()
  // Still pending, and the update in beginDispatch matches only a draft that is sending, so this
  // fails with the same error as a second dispatch.
  expect(() => store.drafts.beginDispatch(id)).toThrow('draft_already_dispatched')
  send(id)
  expect(() => store.drafts.claim(id, 'discard', '', digest('c'), false)).toThrow('draft_already_resolved')
  store.drafts.beginDispatch(id)
  expect(() => store.drafts.beginDispatch(id)).toThrow('draft_already_dispatched')
  store.drafts.finish(id, 'sent')
  // The draft is neither pending nor sending any more, so this changes nothing and adds no event;
  // the log below ends with 'sent'.
  store.drafts.finish(id, 'failed')

  const { view, payload: sent } = store.drafts.get(id) ?? {}
  expect(view).toMatchObject({ ...scope, approvalId: id, status: 'sent', edited: true })
  // claim counts the 3 bytes of 'hi!' itself and takes the digest from the caller; the rest of the
  // card still comes from the approval's request.
  expect(view?.draft).toEqual({ ...metadata, contentDigest: digest('b'), contentLength: 3 })
  expect(sent).toEqual({ ...payload, content: 'hi!' })
  expect(store.drafts.status(id, scope.conversationId)).toEqual({ status: 'sent' })
  expect(store.drafts.status(id, randomUUID())).toBeUndefined()
  expect(events('draft.')).toEqual([
    ['draft.created', { approvalId: id, connectorId, status: 'pending', contentDigest: digest('a'), contentLength: 2 }],
    ['draft.status', { approvalId: id, status: 'sending', edited: true }],
    ['draft.dispatch_started', { approvalId: id }],
    ['draft.status', { approvalId: id, status: 'sent' }],
  ])
})

test('a discarded draft is never sent, and an unknown one cannot be decided', () => {
  const id = draft()
  store.drafts.claim(id, 'discard', 'no', digest('c'), true)
  store.drafts.finish(id, 'sent')
  expect(store.drafts.get(id)).toMatchObject({ view: { status: 'discarded' }, payload: { content: 'no' } })
  expect(() => send(randomUUID())).toThrow(expect.objectContaining({ code: RpcErrorCodes.draftUnavailable }))
})

test('what is too long is refused and not stored', () => {
  const invalid = expect.objectContaining({ code: RpcErrorCodes.draftContentInvalid, message: 'draft_content_invalid' })
  // Sizes count in bytes, and 'é' takes two in UTF-8: 524,288 of them are exactly 1,048,576 bytes,
  // the payload limit, which the JSON around them then exceeds.
  expect(() => draft({ args: { text: 'é'.repeat(524_288) } })).toThrow(invalid)
  expect(() => draft({ content: 'é'.repeat(32_769) })).toThrow(invalid)
  expect(() => draft({ targetDigest: 'A' })).toThrow()
  // The checks come before the transaction, so neither a draft nor its event remains, only the
  // approvals that the helper inserted.
  expect([store.drafts.list(), events('draft.')]).toEqual([[], []])
})

test('the list goes on after a draft that was decided meanwhile, and leaves out what has expired', () => {
  const ids = [3, 2, 1].map((hours) => draft({ createdAt: inHours(-hours) }))
  const late = draft({ expiresAt: inHours(-1) })
  const page = (before?: string) => store.drafts.list({ botId: scope.botId, limit: 2, ...(before && { before }) }).map((view) => view.approvalId)
  const first = page()
  expect(first).toEqual([ids[2], ids[1]])
  send(ids[1] ?? '')
  // ids[1] is sending now and would fail the filter on pending; the cursor is looked up by the bot
  // alone, so the page still goes on behind it.
  expect(page(first[1])).toEqual([ids[0]])
  expect(store.drafts.list({ botId: randomUUID() })).toEqual([])
  expect(store.drafts.expired()).toEqual([late])
})

test('a run finds its draft again by the call and by the operation', () => {
  const origin = { callDigest: digest('d') }
  const later = draft({ toolCallId: 'two', origin })
  // Inserted second but created an hour earlier: byOperation goes by the creation time and
  // therefore finds this one.
  const first = draft({ toolCallId: 'one', origin, createdAt: inHours(-1) })
  expect([store.drafts.byCall(runId, 'two'), store.drafts.byCall(runId, 'three')]).toEqual([later, undefined])
  expect([store.drafts.byOperation(runId, digest('d')), store.drafts.byOperation(runId, digest('e'))]).toEqual([first, undefined])
})

// The last two columns tell whether the same target and another one count as uncertain afterwards.
// Without a content field the target digest no longer matters, and a sent draft leaves nothing in
// doubt.
test.each([
  ['failed', 'text', true, false],
  ['unknown', null, true, true],
  ['sent', null, false, false],
] as const)('after a send that is %s, with the content in %s', (status, contentField, sameTarget, otherTarget) => {
  const id = draft({ contentField })
  const isUncertain = (target: string): boolean => store.drafts.uncertainTarget(runId, connectorId, 'post', target)
  expect(isUncertain(payload.targetDigest)).toBe(false)
  send(id)
  expect(isUncertain(payload.targetDigest)).toBe(true)
  store.drafts.finish(id, status)
  expect([isUncertain(payload.targetDigest), isUncertain(digest('4'))]).toEqual([sameTarget, otherTarget])
  expect(store.drafts.uncertainTarget(runId, connectorId, 'other', payload.targetDigest)).toBe(false)
})

test('a restart sends nothing again and leaves open what the person can still decide', () => {
  const [open, sending, cutOff, expired, denied] = [draft(), draft(), draft(), draft({ expiresAt: inHours(-1) }), draft()]
  send(sending)
  store.drafts.beginDispatch(sending)
  send(cutOff)
  // The draft has its outcome while its approval still waits, as if the process had ended between
  // the two; recover then resolves the approval as allowed.
  store.drafts.finish(cutOff, 'unknown')
  store.database.run("UPDATE approvals SET status = 'denied' WHERE id = ?", denied)
  const seen = store.runEvents.latestSeq()

  store.drafts.recover()
  // The second pass finds nothing left to settle or resolve, so the facts below hold each event
  // once.
  store.drafts.recover()
  expect([open, sending, cutOff, expired, denied].map((id) => [statusOf(id), approvalOf(id)])).toEqual([
    ['pending', { status: 'pending' }],
    ['unknown', { status: 'allowed' }],
    ['unknown', { status: 'allowed' }],
    ['expired', { status: 'expired' }],
    ['expired', { status: 'denied' }],
  ])
  expect(() => store.drafts.beginDispatch(sending)).toThrow('draft_already_dispatched')
  expect(() => send(sending)).toThrow('draft_already_resolved')
  const facts = (approvalId: string) => store.runEvents.after(seen).map((event) => event.payload).filter((payload) => (payload as { approvalId: string }).approvalId === approvalId)
  expect(facts(sending)).toEqual([
    { approvalId: sending, status: 'unknown', recovered: true },
    { approvalId: sending, status: 'allowed', remembered: false, recovered: true },
  ])
  // This approval had ended before, so recover settles just the draft and leaves 'denied' as it
  // is.
  expect(facts(denied)).toEqual([{ approvalId: denied, status: 'expired', recovered: true }])
})
