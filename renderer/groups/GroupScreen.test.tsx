/*
 * Drives the whole application in a real browser against a scripted brain, and checks what a group
 * shows and what it sends. `openGroup` registers the brain's answers, opens the group from the
 * sidebar and hands back the recorded sends along with data the handlers read live. The tests then
 * emit events or change that data and wait for the page to follow. They cover replies streaming
 * side by side with an approval, a new topic replacing an archived one, and picking a member after
 * an at sign.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { ChatSend } from '#contract/app/chat.ts'
import type { Approval } from '#contract/approvals/approval.ts'
import type { Message } from '#contract/chat/message.ts'
import { DEFAULT_EXECUTION_LIMITS } from '#contract/execution/limits.ts'
import type { Group } from '#contract/groups/group.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import type { BrainPeer } from '../base/rpc.ts'
import { exampleGroup, exampleMembers } from './exampleGroup.ts'

// Keeps what one test stored, such as drafts or settings in `localStorage`, from reaching the
// next.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

const members = exampleMembers('Rosa', 'Anna', 'Ann')
const [rosa, anna] = members as [(typeof members)[0], (typeof members)[0]]
/**
 * Fixed times in UTC that sort by minute: `time(1)` is 08:01 and `time(20)` is 08:20 on the same
 * day.
 */
const time = (minute: number): string => new Date(Date.UTC(2026, 2, 4, 8, minute)).toISOString()

/**
 * A finished assistant message in the group's default conversation. `changes` is spread last, so
 * it can replace any field, the id and the conversation included.
 */
const said = (content: string, minute: number, changes: Partial<Message> = {}): Message => ({
  id: crypto.randomUUID(), conversationId: exampleGroup(members).conversationId, role: 'assistant', content, status: 'done', runId: null,
  errorCode: null, usage: null, createdAt: time(minute), updatedAt: time(minute), ...changes,
})

/** Opens a group in the sidebar of the whole application. */
async function openGroup(history: readonly Message[], prepare?: (brain: BrainPeer) => void, changes: Partial<Group> = {}) {
  const group = exampleGroup(members, changes)
  // Handlers read this object at each call, so a test can swap `known.group` and have the next
  // `groups.list` return it. The history is copied, so that sends do not grow the caller's array.
  const known = { group, history: [...history] }
  const sent = vi.fn<(message: ChatSend) => void>()
  const entry = { pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null }
  const { brain } = await showApp({}, (starting) => {
    starting.handle('bots.list', () => [vesk, ...members])
    starting.handle('groups.list', () => [known.group])
    starting.handle('groups.execution.get', ({ groupId }) => ({ groupId, mode: 'execute', limits: DEFAULT_EXECUTION_LIMITS, version: 1, updatedAt: time(0) }))
    starting.handle('sidebar.list', () => ({ entries: [`dm:${vesk.id}`, `group:${group.id}`].map((conversationKey) => ({ ...entry, conversationKey })), groups: [] }))
    // Messages of other topics are filtered out, so a new topic starts empty although the old
    // messages are still in `known.history`.
    starting.handle('groups.topics.history', ({ topicId }) => known.history.filter(({ conversationId }) => conversationId === topicId))
    starting.handle('approvals.groupTimeline', () => [])
    starting.handle('chat.runs', () => [])
    // Stores the message under the id the client chose, so that a later read of the history
    // returns the same message and not a second one. Minute 20 places it after the messages the
    // tests prepare.
    starting.handle('chat.send', (message) => {
      sent(message)
      known.history.push(said(message.text, 20, { id: message.clientMessageId!, role: 'user', conversationId: message.topicId! }))
      return { userMessageId: message.clientMessageId ?? '', assistantMessageId: crypto.randomUUID(), runId: crypto.randomUUID(), conversationId: message.topicId!, groupId: group.id }
    })
    // Runs after the defaults, since a test may register a method again: the first one brings its
    // own 'approvals.groupTimeline'.
    prepare?.(starting)
  })
  await page.getByRole('navigation').getByRole('button', { name: 'Website' }).click()
  return { brain, group, known, sent, field: page.getByRole('textbox', { name: 'Message Website' }) }
}

test('in a group one sees who says what while several write, and answers what a member asks for', async () => {
  // Two empty replies in progress, Rosa's at minute 10 and Anna's at minute 11, each with its own
  // run.
  const writing = [rosa, anna].map((bot, index) => said('', 10 + index, { botId: bot.id, runId: crypto.randomUUID(), status: 'streaming' }))
  // Bound to Anna's run and message through their ids. It expires ten minutes from the real clock,
  // not from the fixed times, so it is still open when the button is clicked.
  const request: Approval = {
    id: crypto.randomUUID(), botId: anna.id, runId: writing[1]!.runId!, messageId: writing[1]!.id, conversationId: writing[1]!.conversationId, toolCallId: 'call',
    category: 'run_command', risk: 'normal', title: 'Run a command', command: 'npm test', facts: [], canRemember: false, status: 'pending', remembered: false, isolation: { available: true },
    expiresAt: new Date(Date.now() + 600_000).toISOString(), createdAt: time(12), resolvedAt: null,
  }
  const requests: Approval[] = []
  const { brain, group } = await openGroup([said('Good morning', 1, { role: 'user' })], (starting) => {
    starting.handle('approvals.groupTimeline', () => requests)
    starting.handle('approvals.pending', ({ botId }) => requests.filter((one) => one.status === 'pending' && (!botId || one.botId === botId)))
    // Replaces the single stored request before emitting, so that a read set off by the event
    // already finds it resolved. `brain` is assigned only when `openGroup` returns, which is
    // before the click that leads here.
    starting.handle('approvals.resolve', ({ id, decision }) => {
      const ending = { status: decision === 'allow' ? 'allowed' as const : 'denied' as const, remembered: false }
      requests.splice(0, 1, { ...request, ...ending, resolvedAt: time(13) })
      brain.emit('approval.resolved', { id, ...ending })
      return { ok: true }
    })
  })
  await expect.element(page.getByText('Good morning')).toBeVisible()
  const route = (message: Message) => ({ groupId: group.id, conversationId: group.conversationId, botId: message.botId!, runId: message.runId!, messageId: message.id })
  for (const message of writing) brain.emit('chat.message', { ...route(message), message })
  // The texts alternate by index: 0 and 2 go to Rosa and make 'I look at the pages', 1 and 3 go to
  // Anna and make 'I test the links'. Mixing them up would fail the checks below.
  for (const [index, text] of ['I look at ', 'I test ', 'the pages', 'the links'].entries()) brain.emit('chat.delta', { ...route(writing[index % 2]!), text })
  await expect.element(page.getByRole('article', { name: 'Rosa' })).toHaveTextContent(/^Rosa.*I look at the pages/)
  await expect.element(page.getByRole('article', { name: 'Anna' })).toHaveTextContent(/^Anna.*I test the links/)

  // Stored before it is announced, so that a read caused by the event finds it.
  requests.push(request)
  brain.emit('approval.requested', request)
  await page.getByRole('button', { name: 'Allow once' }).click()
  await expect.element(page.getByText('Allowed')).toBeVisible()
})

test('a group whose topic was put away begins a new one, which stays where it began', async () => {
  // The same group with a new conversation and without the archive time that is passed to
  // `openGroup` below.
  const created = { ...exampleGroup(members), conversationId: crypto.randomUUID() }
  const folders = vi.fn<(selection: unknown) => void>()
  const { brain, group, known, sent, field } = await openGroup([said('Long ago', 1)], (starting) => {
    starting.handle('groups.topics.create', ({ selection }) => {
      folders(selection)
      return created
    })
  }, { topicArchivedAt: time(2) })
  await expect.element(page.getByRole('heading', { name: 'Say what you want to do together' })).toBeVisible()
  await page.getByRole('main').getByRole('button', { name: 'Anna', exact: true }).click()
  await userEvent.keyboard('Something new{Enter}')
  await expect.element(page.getByText('Something new')).toBeVisible()
  // Holds the DOM element itself. If it is still connected at the end, the chat was not mounted
  // anew when the group switched to the created topic.
  const shown = page.getByText('Something new').element()
  // Changed before the event goes out, as the application may read the groups again as soon as it
  // arrives.
  known.group = created
  brain.emit('groups.changed', { groupId: group.id, reason: 'updated' })
  await field.fill('And more')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => sent.mock.calls.map(([{ topicId }]) => topicId)).toEqual([created.conversationId, created.conversationId])
  expect(shown.isConnected).toBe(true)
  expect(sent.mock.calls[0]?.[0]).toMatchObject({ text: '@Anna Something new', mentions: [anna.id] })
  // Exactly one topic was created, with the default folders; the second message went into it.
  expect(folders.mock.calls).toEqual([[{ primary: 'home', readonly: [] }]])
})

test('a member is chosen from the list after an at sign, also among similar names', async () => {
  const { sent, field } = await openGroup([said('Good morning', 1)])
  await field.fill('Please ask ')
  await userEvent.keyboard('@an')
  // Waits for both matches, Anna and Ann, because an arrow key pressed before the list is there
  // would not move the choice.
  await expect.poll(() => page.getByRole('option').elements().length).toBe(2)
  // The first Enter takes the option, the second sends the message.
  await userEvent.keyboard('{ArrowDown}{Enter}to look{Enter}')
  await expect.poll(() => sent.mock.lastCall?.[0]).toMatchObject({ text: 'Please ask @Ann to look', mentions: [members[2]!.id] })
})
