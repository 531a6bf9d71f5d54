/*
 * Tests the life of a group task in the store: giving it out, binding its source, listing,
 * finishing and cancelling. Each test gets a new store with three Bots in one group, and a clock
 * that stands still unless a task is assigned. Because that helper moves the clock on first,
 * creation times differ and the newest-first order is certain. A second helper plays the
 * coordinator's run up to its reply, which is what a task's source is bound to.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore } from '../testStore.ts'
import type { NewGroupTask } from './groupTasksRepo.ts'

let store: Store
let group: Group
let lead: string
let member: string
let other: string
beforeEach((test) => {
  store = createTestStore(test, { redact: (text) => text.replaceAll('secret', '***') })
  const id = (name: string): string => createBot(store, name).id
  ;[lead, member, other] = [id('Lead'), id('Member'), id('Other')]
  // The lead has to be the group's coordinator, since tasks created by anyone else are refused.
  group = store.groups.create({ name: 'Team', botIds: [lead, member, other] })
  // Only Date is faked; real timers keep working. The function returned below runs after each test
  // and restores the clock.
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => void vi.useRealTimers()
})

/** A task later than all before it. */
function assign(fields: Partial<NewGroupTask> = {}): GroupTask {
  // Without this step tasks would share a creation time, and the order would fall to their random
  // ids.
  vi.advanceTimersByTime(1000)
  const task = { groupId: group.id, createdByBotId: lead, assigneeBotId: member, title: 'Task', instructions: 'Do it' }
  return store.groupTasks.create({ ...task, ...fields })
}
const say = (content: string, conversationId = group.conversationId): string =>
  store.messages.create({ conversationId, role: 'user', content, status: 'done' }).id
const titles = (tasks: readonly GroupTask[]): string[] => tasks.map(({ title }) => title)

/** The coordinator's run, which answers with the message that its tasks come from. */
function dispatch(botId = lead, conversationId = group.conversationId): { runId: string; messageId: string } {
  const { id: runId } = createRun(store, { botId, conversationId, groupId: group.id })
  store.runs.start(runId)
  const { id: messageId } = store.messages.create({ conversationId, botId, role: 'assistant', content: '', status: 'streaming', runId })
  // Ties the message to the run as its reply, so that binding a task to the run can lead to this
  // message.
  store.runs.reply(runId, messageId)
  return { runId, messageId }
}

test('a task gets a thread of its own, and keeps no secret', () => {
  const task = assign({ title: ' The secret ', instructions: 'Use the secret' })
  expect(task).toMatchObject({ title: 'The ***', instructions: 'Use the ***', status: 'open', executionMode: 'serial' })
  expect(store.topics.get(task.threadConversationId)).toMatchObject({ kind: 'thread', threadOf: group.conversationId })
  // Reading a task back adds what creating it doesn't return: the source, unknown until one is
  // bound, and the activity.
  expect(store.groupTasks.forThread(task.threadConversationId)).toEqual({
    ...task,
    quietAt: null,
    source: expect.objectContaining({ kind: 'unknown', messageId: null, available: false }),
    activity: { state: 'open' },
  })

  store.groupTasks.setTaskModel(task.id, { provider: 'p', id: 'm' })
  expect(store.groupTasks.get(task.id)?.modelOverride).toEqual({ provider: 'p', id: 'm' })
  expect(() => assign({ createdByBotId: member })).toThrow('Only coordinator assigns tasks')
  // The title is blank, so the schema rejects it, but only after the thread has been created. The
  // transaction takes that thread back, which is why a single thread is counted at the end.
  expect(() => assign({ title: ' ' })).toThrow()
  store.groups.removeMember(group.id, other)
  expect(() => assign({ assigneeBotId: other })).toThrow('Assignee must be an active member')
  expect(store.topics.threads(group.id)).toHaveLength(1)
})

test('a task ends once', () => {
  const { id } = assign()
  // The owner is the assignee, so even the coordinator who gave the task out can't finish it.
  expect(() => store.groupTasks.finish(id, lead, 'done')).toThrow('Wrong task owner')
  // Redaction comes before the cut: "*** " and 15,995 letters make 15,999 characters. The emoji
  // takes two more, 16,001 in all and over the limit of 16,000, so it is dropped whole instead of
  // being split in half.
  const summary = `secret ${'x'.repeat(15_995)}😀`
  const finished = store.groupTasks.finish(id, member, 'done', summary)
  expect(finished).toMatchObject({ status: 'done', summary: `*** ${'x'.repeat(15_995)}`, finishedAt: new Date().toISOString() })
  // The second finish changes neither status nor summary and hands back the task as it was first
  // closed.
  expect(store.groupTasks.finish(id, member, 'cancelled', 'again')).toEqual(finished)
})

test('what the person asked for may close with a plain reply, what the coordinator gave out may not', () => {
  const [asked, given] = [assign(), assign()]
  store.groupTasks.bindSource(given.id, dispatch().runId)
  expect(store.groupTasks.bindUserSource(asked.id, say('Please'))?.source?.kind).toBe('user')
  expect(store.groupTasks.closeQuiet(given.id, member)).toBeUndefined()
  expect(store.groupTasks.closeQuiet(asked.id, member)).toMatchObject({ status: 'done', summary: null, quietAt: new Date().toISOString() })
  // The task is no longer open, so a repeated call gives undefined instead of a new closing time.
  expect(store.groupTasks.closeQuiet(asked.id, member)).toBeUndefined()
  // The quietly closed task is hidden from the topic's list but stays in the list of the whole
  // group.
  expect(store.groupTasks.list(group.id).map(({ id }) => id)).toEqual([given.id])
  expect(store.groupTasks.listForGroup(group.id)).toHaveLength(2)
})

test('a source is bound once, and only where the task can come from', () => {
  const task = assign()
  const { runId, messageId } = dispatch()
  const kind = (bound: GroupTask | undefined): string | undefined => bound?.source?.kind
  // Four sources that must not bind: a run of a Bot that isn't the coordinator, a coordinator's
  // run in the task's own thread, a user message in that thread, and an assistant message offered
  // as the user's.
  expect(kind(store.groupTasks.bindSource(task.id, dispatch(member).runId))).toBe('unknown')
  expect(kind(store.groupTasks.bindSource(task.id, dispatch(lead, task.threadConversationId).runId))).toBe('unknown')
  expect(kind(store.groupTasks.bindUserSource(task.id, say('x', task.threadConversationId)))).toBe('unknown')
  expect(kind(store.groupTasks.bindUserSource(task.id, messageId))).toBe('unknown')

  const source = { kind: 'coordinator', messageId, conversationId: group.conversationId, batchMessageId: messageId, parentTaskId: null }
  const createdAt = store.messages.get(messageId)?.createdAt
  expect(store.groupTasks.bindSource(task.id, runId)?.source).toEqual({ ...source, createdAt, available: true })
  // The first source stays: a valid user message no longer replaces the coordinator's.
  expect(kind(store.groupTasks.bindUserSource(task.id, say('Please')))).toBe('coordinator')

  const parent = assign()
  // The parent task comes from the run and shows up even when set after binding. With the message
  // removed, the source keeps its ids but loses its time and is marked unavailable.
  store.database.run('UPDATE runs SET task_id = ? WHERE id = ?', parent.id, runId)
  store.messages.remove(messageId)
  expect(store.groupTasks.get(task.id)?.source).toEqual({ ...source, parentTaskId: parent.id, createdAt: null, available: false })
})

test('lists go on from a task that has changed, and hold only the current topic', () => {
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((title) => assign({ title }))
  const { groupTasks } = store
  groupTasks.bindSource(a?.id ?? '', dispatch().runId)
  groupTasks.finish(c?.id ?? '', member, 'done')
  groupTasks.finish(b?.id ?? '', member, 'cancelled')
  // The tasks run from a, the oldest, to d. The page starts after d, so c comes first.
  expect(titles(groupTasks.list(group.id, { before: d?.id, limit: 1 }))).toEqual(['c'])
  // The cursor c is itself closed. It is looked up by group alone, not by the status filter, so a
  // page can go on from a task that has changed since.
  expect(titles(groupTasks.list(group.id, { status: 'open', before: c?.id }))).toEqual(['a'])
  expect(titles(groupTasks.list(group.id, { section: 'closed' }))).toEqual(['c', 'b'])
  expect(titles(groupTasks.list(group.id, { section: 'open', before: c?.id }))).toEqual(['a'])
  expect(titles(groupTasks.list(group.id, { origin: 'coordinator' }))).toEqual(['a'])
  expect(titles(groupTasks.openForBot(group.id, member))).toEqual(['d', 'a'])
  // Here the cursor has to be an open task too. As c is closed it isn't found, and the page is
  // empty.
  expect(groupTasks.openForBot(group.id, member, { before: c?.id })).toEqual([])
  expect(groupTasks.list(group.id, { before: crypto.randomUUID() })).toEqual([])

  // A new topic becomes the current one. The old tasks leave the topic's lists, and cancelOpen
  // doesn't reach them: a is still open in the group's list below.
  store.topics.createGroup(group.id)
  expect([groupTasks.list(group.id), groupTasks.openForBot(group.id, member), groupTasks.cancelOpen(group.id)]).toEqual([[], [], []])
  expect(titles(groupTasks.listForGroup(group.id, { before: d?.id }, 'open'))).toEqual(['a'])
})

test('open tasks are found by what their title says, and cancelled by Bot', () => {
  const { groupTasks } = store
  const [, newer, others] = [assign({ title: 'Write: the text!' }), assign({ title: 'Write the text' }), assign({ assigneeBotId: other })]
  // Spaces and punctuation, the full-width comma included, are removed before comparing, so all
  // three titles become "Writethetext". Two tasks match and the newer one is returned.
  expect(groupTasks.findOpenTitle(group.id, member, 'Write，the  text')?.id).toBe(newer.id)
  // Case is kept, so "writethetext" matches nothing.
  expect(groupTasks.findOpenTitle(group.id, member, 'write the text')).toBeUndefined()
  expect(titles(groupTasks.cancelOpen(group.id, member))).toEqual(['Write the text', 'Write: the text!'])
  // Without a Bot the rest are cancelled. The member's tasks are closed already and don't come up
  // again.
  expect(groupTasks.cancelOpen(group.id)).toMatchObject([{ id: others.id, status: 'cancelled', summary: null }])
})

test('only an open task that runs beside others falls back to one after the other', () => {
  const [open, closed] = [assign({ executionMode: 'parallel' }), assign({ executionMode: 'parallel' })]
  store.groupTasks.finish(closed.id, member, 'done')
  // The closed task is returned as well, but with its mode unchanged.
  expect([open, closed].map(({ id }) => store.groupTasks.serialFallback(id)?.executionMode)).toEqual(['serial', 'parallel'])
})
