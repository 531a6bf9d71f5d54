/*
 * Checks the inbox against a test store that is made anew before each test and holds one bot and
 * one conversation. Small helpers write approvals and messages through the store's repositories,
 * and raw SQL then forces equal times or damages a row. The tests cover paging, damaged rows,
 * things that were settled or archived, and the index behind open questions.
 */
import { beforeEach, expect, test } from 'vitest'

import type { InboxItem } from '#contract/inbox/item.ts'

import type { NewApproval } from '../approvals/approvalsRepo.ts'
import type { Store } from '../store.ts'
import { createBot, createTestStore } from '../testStore.ts'

let store: Store
let botId: string
let conversationId: string
beforeEach((test) => {
  store = createTestStore(test)
  botId = createBot(store, 'Rosa').id
  conversationId = store.topics.create({ botId }).id
})

const pause = {
  reason: 'needs_user', summary: '',
  question: { prompt: 'Which colour?', options: [{ id: 'a', label: 'Blue', description: 'Calm' }, { id: 'b', label: 'Green', description: 'Calm' }], recommendedId: 'a' },
}
/**
 * JSON.parse returns any, so a usage of partial shape passes the type check.
 */
const say = (usage: object | null = null): string =>
  store.messages.create({ conversationId, botId, role: 'assistant', content: 'Hm', status: 'done', usage: usage && JSON.parse(JSON.stringify(usage)) }).id
/**
 * Each approval hangs on a message of its own without usage, which therefore never shows up as a
 * question.
 */
const ask = (changes: Partial<NewApproval> = {}): string =>
  store.approvals.create({
    botId, conversationId, runId: crypto.randomUUID(), messageId: say(), toolCallId: 'call', category: 'run_command', risk: 'normal', title: 'Run a command',
    facts: [], canRemember: false, isolation: { available: true }, expiresAt: new Date().toISOString(), ...changes,
  }).id
/** All of one time, so that only kind and id order them. */
const at = (time: string): void => {
  store.database.run('UPDATE approvals SET created_at = ?', time)
  store.database.run('UPDATE messages SET created_at = ?', time)
}
const told = (item: InboxItem): string => (item.kind === 'approval' || item.kind === 'routine_approval' ? item.approval.id : item.kind)

test('pages hold every item once, in the order of their cursors, and the counts tell the same', () => {
  // With equal times and one kind only the id is left to decide, and it runs downwards.
  const approvals = Array.from({ length: 5 }, () => ask()).sort().reverse()
  say({ executionPause: pause })
  say({ executionPause: { reason: 'checkpoint', summary: 'The plan waits' } })
  say({ executionPause: { ...pause, answer: { text: 'Blue', answeredAt: new Date().toISOString() } } })
  at('2026-03-04T08:00:00.000Z')
  const seen: InboxItem[] = []
  // Six items at two a page make three full pages; the fourth is empty and ends the loop.
  for (let page = store.inbox.list({ limit: 2 }); page.length > 0; page = store.inbox.list({ limit: 2, before: seen.at(-1)?.cursor })) seen.push(...page)
  // As text 'user_question' comes after 'approval', so the falling order puts it first. The pause
  // without a question and the answered one are absent.
  expect(seen.map(told)).toEqual(['user_question', ...approvals])
  expect(seen[0]?.origin).toMatchObject({ botName: 'Rosa', conversationId, conversationKind: 'dm' })
  expect(store.inbox.counts()).toMatchObject({ approval: 5, user_question: 1, routine_approval: 0 })
  expect(store.inbox.list({ kind: 'user_question' })).toHaveLength(1)
})

test('an item that is damaged hides no other', () => {
  const [broken, whole] = [ask(), ask()]
  // Whichever of the two sorts first, a page of one must hold the whole one.
  store.database.run("UPDATE approvals SET request = '{}' WHERE id = ?", broken)
  expect(store.inbox.list({ limit: 1 }).map(told)).toEqual([whole])
})

test('what ended or was put away waits no longer', () => {
  store.approvals.resolve(ask(), 'denied')
  say({ executionPause: pause })
  store.topics.archive(conversationId)
  expect(store.inbox.list()).toEqual([])
})

test('open questions are found without reading all messages', () => {
  // Repeats the conditions with which the question source begins, so a change of their wording
  // there belongs here too.
  const plan = store.database.all<{ detail: string }>("EXPLAIN QUERY PLAN SELECT id FROM messages WHERE json_extract(usage, '$.executionPause') IS NOT NULL AND json_extract(usage, '$.executionPause.answer') IS NULL AND status = 'done'")
  expect(plan.map(({ detail }) => detail).join()).toContain('messages_open_questions')
})
