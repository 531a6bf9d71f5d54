/*
 * Runs the whole app in a browser against handlers that answer from plain variables, and checks
 * that the inbox keeps still while things change. Each test shows the app, goes to the inbox with
 * `ui.navigate`, changes its variables and emits `inbox.changed`, upon which the app reads again.
 * The expectations are about what must survive this: the place of a button, a text being typed,
 * and the place of an item far down.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { Approval } from '#contract/approvals/approval.ts'
import { inboxCursor } from '#contract/inbox/cursor.ts'
import type { InboxItem } from '#contract/inbox/item.ts'
import type { ListedPersonalTodo } from '#contract/todos/methods.ts'

import { showApp, vesk } from '../app/testApp.tsx'

// Globals and `localStorage` outlive a test, so what one left there would reach the next.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

const topicId = crypto.randomUUID()

/**
 * Makes a pending request whose `hour` sets its age, which also goes into the cursor. Hours above
 * 23 run on into the following days. The expiry counts from now, ten minutes ahead, so that the
 * request is still open however late the test runs.
 */
function asks(command: string, hour: number): Extract<InboxItem, { kind: 'approval' }> {
  const createdAt = new Date(Date.UTC(2026, 2, 4, hour)).toISOString()
  const approval: Approval = {
    id: crypto.randomUUID(), botId: vesk.id, runId: topicId, messageId: topicId, conversationId: topicId, toolCallId: 'call', category: 'run_command',
    risk: 'normal', title: 'Run a command', command, facts: [], canRemember: false, isolation: { available: true }, status: 'pending', remembered: false,
    expiresAt: new Date(Date.now() + 600_000).toISOString(), createdAt, resolvedAt: null,
  }
  return { kind: 'approval', cursor: inboxCursor(createdAt, 'approval', approval.id), approval, conversationId: topicId, conversationKind: 'dm' }
}

test('the person answers one request after the other, and no button moves while others come and go', async () => {
  let waiting = [asks('one', 3), asks('two', 2)]
  const { brain } = await showApp({}, (starting) => {
    starting.handle('inbox.counts', () => ({ approval: waiting.length, memory: 0, provider: 0 }))
    starting.handle('inbox.list', () => waiting)
    starting.handle('approvals.resolve', ({ id }) => {
      waiting = waiting.filter(({ approval }) => approval.id !== id)
      // `brain` is set by now: the handler runs on the click, after `showApp` has returned.
      brain.emit('approval.resolved', { id, status: 'allowed', remembered: false })
      return { ok: true }
    })
  })
  await expect.element(page.getByRole('textbox')).toBeVisible()
  brain.emit('ui.navigate', { view: 'inbox' })
  const allow = page.getByRole('button', { name: 'Allow once' })
  await expect.element(allow.nth(1)).toBeVisible()
  // Hovering comes before measuring, so that whatever it moves is already in `top`.
  await userEvent.hover(allow.first())
  // The element itself, not the locator: once the first request is answered, `nth(1)` could mean
  // another button.
  const second = allow.nth(1).element()
  const { top } = second.getBoundingClientRect()
  await allow.first().click()
  await expect.element(page.getByText('Allowed')).toBeVisible()
  // Hour 4 is later than 3 and 2, so this one belongs at the top, where it would push the others
  // down.
  waiting = [asks('three', 4), ...waiting]
  brain.emit('inbox.changed', {})
  await expect.element(page.getByRole('button', { name: 'Show 1 new' })).toBeVisible()
  expect(second.getBoundingClientRect().top).toBe(top)
  await page.getByRole('button', { name: 'Show 1 new' }).click()
  await expect.element(page.getByText('three')).toBeVisible()
})

test('what the person types into a todo stays while Bots ask and the todo itself is done elsewhere', async () => {
  let todos: ListedPersonalTodo[] = []
  let waiting = 0
  const { brain } = await showApp({}, (starting) => {
    starting.handle('inbox.counts', () => ({ approval: waiting, memory: 0, provider: 0, personal_todo: todos.length }))
    starting.handle('inbox.list', () => [])
    starting.handle('personalTodos.counts', () => ({ open: todos.length, done: 0 }))
    starting.handle('personalTodos.list', ({ status }) => (status === 'open' ? todos : []))
    starting.handle('personalTodos.create', ({ requestId: id, ...written }) => {
      const at = new Date().toISOString()
      const todo: ListedPersonalTodo = { ...written, id, status: 'open', sourceBotId: null, sourceConversationId: null, createdAt: at, updatedAt: at }
      todos = [...todos, todo]
      return todo
    })
  })
  await expect.element(page.getByRole('textbox')).toBeVisible()
  brain.emit('ui.navigate', { view: 'inbox' })
  await page.getByRole('tab', { name: 'To-dos' }).click()
  await page.getByRole('button', { name: 'New to-do' }).click()
  await page.getByRole('textbox', { name: 'What to do' }).fill('Call the bank')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect.element(page.getByRole('region', { name: 'Call the bank' })).toBeVisible()

  await page.getByRole('button', { name: 'Edit to-do' }).click()
  await page.getByRole('textbox', { name: 'What to do' }).fill('Call the other bank')
  // The to-do is done elsewhere while its text is being edited, and three requests arrive.
  todos = []
  waiting = 3
  brain.emit('inbox.changed', {})
  // Waits until the new count has arrived; else the next check could pass before anything was read
  // again. `includeHidden` finds the button even when it is hidden from the accessibility tree.
  await expect.element(page.getByRole('button', { name: 'Open 0', includeHidden: true })).toBeInTheDocument()
  await expect.element(page.getByRole('textbox', { name: 'What to do' })).toHaveValue('Call the other bank')
})

function question(prompt: string, hour: number): Extract<InboxItem, { kind: 'user_question' }> {
  const createdAt = new Date(Date.UTC(2026, 2, 4, hour)).toISOString()
  const id = crypto.randomUUID()
  return {
    kind: 'user_question', cursor: inboxCursor(createdAt, 'user_question', id),
    message: { id, conversationId: topicId, role: 'assistant', content: '', status: 'done', runId: topicId, errorCode: null, usage: null, createdAt, updatedAt: createdAt },
    pause: {
      reason: 'needs_user', summary: '',
      question: { prompt, options: ['Blue', 'Green'].map((label) => ({ id: label, label, description: label })), recommendedId: 'Blue' },
    },
  }
}

test('while Bots work and ask, the 60th item keeps its place and what is typed into it', async () => {
  const sixtieth = question('Which colour?', 30)
  // Newest first: hours 90 down to 32, the question at 30, then 20 down to 1, eighty in all. A
  // page holds 50 by default, so the question at place 60 comes only with the second.
  let waiting: InboxItem[] = [...Array.from({ length: 59 }, (_, index) => asks(`old ${index}`, 90 - index)), sixtieth, ...Array.from({ length: 20 }, (_, index) => asks(`older ${index}`, 20 - index))]
  const { brain } = await showApp({}, (starting) => {
    starting.handle('inbox.counts', () => ({ approval: waiting.length - 1, memory: 0, provider: 0, user_question: 1 }))
    starting.handle('inbox.list', ({ before, limit = 50 }) => {
      const from = waiting.findIndex(({ cursor }) => cursor === before) + 1
      return waiting.slice(from, from + limit)
    })
  })
  await expect.element(page.getByRole('textbox')).toBeVisible()
  brain.emit('ui.navigate', { view: 'inbox' })
  await page.getByRole('button', { name: 'Show more' }).click()
  const answer = page.getByRole('textbox', { name: 'Write your own answer' })
  await answer.click()
  // Measured after the click, which may scroll the field into view.
  const { top } = answer.element().getBoundingClientRect()
  // Each round puts one request at the top and takes an old one away above the question, so the
  // list stays at 80.
  for (const [index, word] of ['Something', ' between', ' both'].entries()) {
    await userEvent.keyboard(word)
    // One Bot asks anew, and what another one asked is settled elsewhere.
    waiting = [asks(`new ${index}`, 100 + index), ...waiting.filter((item) => item === sixtieth || !('approval' in item) || item.approval.command !== `old ${index}`)]
    brain.emit('inbox.changed', {})
    // Waiting for the count makes sure that the change has arrived before the next word is typed.
    await expect.element(page.getByRole('button', { name: `Show ${index + 1} new` })).toBeVisible()
  }
  // Keys go to the focused element, so a field that was replaced or lost focus would miss words.
  await expect.element(answer).toHaveValue('Something between both')
  expect(answer.element().getBoundingClientRect().top).toBe(top)
})
