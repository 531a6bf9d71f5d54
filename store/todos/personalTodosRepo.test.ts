import { beforeEach, expect, test } from 'vitest'

import type { PersonalTodoQuery } from '#contract/todos/methods.ts'

import type { Store } from '../store.ts'
import { createBot, createTestStore } from '../testStore.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

/**
 * A new request id each time keeps two notes with the same title apart.
 */
const note = (title: string, dueAt: string | null = null, endAt: string | null = null): string => {
  const { todo } = store.personalTodos.create({ title, dueAt, endAt, requestId: crypto.randomUUID() })
  return todo?.id ?? ''
}
const list = (query: Partial<PersonalTodoQuery> = {}): string[] => store.personalTodos.list({ status: 'open', limit: 30, ...query }).map(({ title }) => title)

test('what is due first comes first, page by page, also when the last one of a page has gone meanwhile', () => {
  note('Some day')
  note('Late', '2026-03-09T09:00:00+01:00')
  const early = note('Early', '2026-03-04')
  note('All week', '2026-03-05', '2026-03-08')
  // Due dates are compared as text and a missing one counts as '~', which sorts after digits:
  // '2026-03-04', '2026-03-05', '2026-03-09T…', '~'.
  expect(list()).toEqual(['Early', 'All week', 'Late', 'Some day'])
  store.personalTodos.delete(early)
  // A deleted row keeps its dates, so the page still goes on after 2026-03-04.
  expect(list({ before: early, limit: 2 })).toEqual(['All week', 'Late'])
  expect(list({ from: '2026-03-07', to: '2026-03-08' })).toEqual(['All week'])
  store.database.run("UPDATE personal_todos SET color = 'unknown' WHERE title = 'All week'")
  // The first two rows are 'All week', which can't be read, and 'Late'. One place stays free, so
  // `list` asks again for one row after 'Late' and gets 'Some day'.
  expect(list({ limit: 2 })).toEqual(['Late', 'Some day'])
  // Counting happens in SQL without reading the rows, so the unreadable one is still among the
  // three.
  expect([store.personalTodos.undatedCount(), store.personalTodos.counts()]).toEqual([1, { open: 3, done: 0 }])
})

test('one thing is noted once, and not again when the person has deleted it', () => {
  const { id: botId } = createBot(store, 'Rosa')
  const { id: conversationId } = store.topics.create({ botId })
  const source = { botId, conversationId, messageId: undefined }
  // Without a request id only the source key can match, as `= NULL` is never true in SQL.
  const noted = () => store.personalTodos.create({ title: 'Call', dueAt: null, sourceKey: 'calendar:me:1', source })
  const { todo, isNew } = noted()
  expect([isNew, noted()]).toMatchObject([true, { todo, isNew: false }])
  expect(store.personalTodos.list({ status: 'open', limit: 1 })[0]?.origin).toMatchObject({ botName: 'Rosa', conversationId })
  expect(store.inbox.list({ kind: 'personal_todo' })).toMatchObject([{ todo: { title: 'Call' }, origin: { botName: 'Rosa', conversationId } }])
  store.personalTodos.delete(todo?.id ?? '')
  // The deleted row keeps its source key: it is found, which prevents a new one, but `get` no
  // longer returns it.
  expect(noted()).toEqual({ todo: undefined, isNew: false })
  expect([store.inbox.list(), store.inbox.counts().personal_todo]).toEqual([[], 0])
})

test('a change is refused when somebody else was faster', () => {
  const id = note('Tickets', '2026-03-04')
  const seen = store.personalTodos.get(id)?.updatedAt
  store.database.run("UPDATE personal_todos SET updated_at = '2999-01-01T00:00:00.000Z'")
  expect(() => store.personalTodos.update(id, { title: 'Other' }, seen)).toThrow('personal_todo_changed')
  // Without `unchangedSince` the limit is '~', later than the year 2999 as text, so this gets past
  // that check and fails on an end without a due date.
  expect(() => store.personalTodos.update(id, { dueAt: null, endAt: '2026-03-05' })).toThrow('Invalid date range')
  expect(store.personalTodos.update(id, { status: 'done' })).toMatchObject({ title: 'Tickets', status: 'done' })
  expect([list(), list({ status: 'done' })]).toEqual([[], ['Tickets']])
})
