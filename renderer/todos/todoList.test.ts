import { expect, test } from 'vitest'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { PersonalTodo, TodoStatus } from '#contract/todos/todo.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { TodoList, todoPage } from './todoList.ts'

const at = '2026-03-04T08:00:00.000Z'
const notes = (status: TodoStatus, count: number): PersonalTodo[] =>
  Array.from({ length: count }, (_, index) => ({
    id: crypto.randomUUID(), title: `${status} ${index}`, dueAt: null, status, sourceBotId: null, sourceConversationId: null, createdAt: at, updatedAt: at,
  }))

function serve(todos: { open: PersonalTodo[]; done: PersonalTodo[] }) {
  const [page, brain] = connectedPeers(Methods, Events)
  const asked: TodoStatus[] = []
  brain.handle('personalTodos.counts', () => ({ open: todos.open.length, done: todos.done.length }))
  brain.handle('personalTodos.list', ({ status, before, limit }) => {
    asked.push(status)
    // A page starts after the row that `before` names. An id that isn't there gives -1 + 1 = 0,
    // which is the beginning again.
    const from = before === undefined ? 0 : todos[status].findIndex(({ id }) => id === before) + 1
    return todos[status].slice(from, from + limit)
  })
  return { page, brain, asked }
}

// A page asks for 30 of a status. With 12 open ones the page is short, so 30 done ones join it and
// make 42, and the last 10 make 52. With 30 open ones the page is full and ends there; the next
// finds no more open ones and takes the 5 done ones, 35 in all.
test.each([
  [12, 40, 42, 52],
  [30, 5, 30, 35],
  [31, 0, 30, 31],
  [0, 0, 0, 0],
])('%d open and %d done ones come as pages that end after %d and %d', async (open, done, first, second) => {
  const { page } = serve({ open: notes('open', open), done: notes('done', done) })
  const { signal } = new AbortController()
  const start = await todoPage(page, ['open', 'done'], { index: 0 }, signal)
  // Without a cursor there is no second page, and `rest` counts as no rows, as in the case of 0
  // and 0.
  const rest = start.next && (await todoPage(page, ['open', 'done'], start.next, signal))
  expect([start.rows.length, start.rows.length + (rest?.rows.length ?? 0), rest?.next]).toEqual([first, second, undefined])
})

test('while somebody works in the list no row moves, and what they have ticked is put in order afterwards', async () => {
  const todos = { open: notes('open', 3), done: notes('done', 1) }
  const { page } = serve(todos)
  const list = new TodoList(page, ['open', 'done'])
  const stop = list.start()
  // `start` has already begun a refresh. This one aborts it and is waited for, so the rows are
  // there before the list is held; an empty list would take new rows even then.
  await list.refresh()
  const shown = (): string[] => list.getSnapshot().rows.map(({ title, status }) => `${title}${status === 'done' ? ' ✓' : ''}`)
  list.hold(true)
  const ticked = { ...todos.open[0]!, status: 'done' as const }
  list.record(ticked)
  todos.open.splice(0, 1, ...notes('open', 1).map((todo) => ({ ...todo, title: 'new' })))
  todos.done.unshift(ticked)
  await list.refresh()
  expect(shown()).toEqual(['open 0 ✓', 'open 1', 'open 2', 'done 0 ✓'])
  // The counts are taken over even while the list is held. `firstDone` still names the old first
  // done row, which is now second in the array.
  expect(list.getSnapshot()).toMatchObject({ counts: { done: 2 }, firstDone: todos.done[1]?.id })
  // Letting go puts in the page that was waiting, without another read, so the order can be
  // checked at once.
  list.hold(false)
  expect(shown()).toEqual(['new', 'open 1', 'open 2', 'open 0 ✓', 'done 0 ✓'])
  expect(list.getSnapshot().firstDone).toBe(ticked.id)
  stop()
})
