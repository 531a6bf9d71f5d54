/*
 * Checks the sidebar repository against a fresh test store for each test: order and pages of the
 * list, hiding and reading, the person's sections, and whether a group waits for a plan. Where the
 * order matters, times are set by hand as days of January 2026, so a higher number means later.
 * Entry keys consist of a kind, a colon and an id, with dm for a Bot and group for a group.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createGroup, createTestStore, insertRow } from '../testStore.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

const time = (day: number): string => new Date(Date.UTC(2026, 0, day)).toISOString()
const keys = (before?: string, includeHidden = false): string[] =>
  store.sidebar.list({ before }, includeHidden).map(({ conversationKey }) => conversationKey)

test('pinned chats come first, then the latest active; pages go on after a Bot or group', () => {
  const bots = ['A', 'B', 'C', 'D'].map((name) => createBot(store, name))
  const [a = '', b = '', c = '', d = ''] = bots.map(({ id }) => id)
  // Bots A to D count as created on days 1 to 4, which decides their order as long as they have no
  // messages.
  for (const [index, { id }] of bots.entries()) store.database.run('UPDATE bots SET created_at = ? WHERE id = ?', time(index + 1), id)
  const { groupId, topicId } = createGroup(store, bots)
  // Four Bots and one group make five entries; the second call finds nothing left to add.
  expect([store.sidebar.repairMissing(), store.sidebar.repairMissing()]).toEqual([5, 0])

  store.messages.create({ conversationId: topicId, role: 'user', content: 'x', status: 'done', createdAt: time(3) })
  const topic = store.topics.create({ botId: a }).id
  const message = store.messages.create({ conversationId: topic, role: 'user', content: 'x', status: 'done', createdAt: time(9) })
  store.sidebar.update(`dm:${b}`, { pinnedAt: time(1) })
  // B is first because it is pinned. A follows with its message of day 9, then D from day 4. The
  // group's message and C's creation both fall on day 3, and the tie goes to the greater key:
  // "group:" sorts after "dm:".
  expect(keys()).toEqual([`dm:${b}`, `dm:${a}`, `dm:${d}`, `group:${groupId}`, `dm:${c}`])
  // The cursor is the bare id of the Bot or group, not the entry's key.
  expect(keys(d)).toEqual([`group:${groupId}`, `dm:${c}`])

  store.messages.remove(message.id)
  store.sidebar.update(`dm:${d}`, { hiddenAt: time(1) })
  store.bots.archive(b)
  // Without its message A falls back to its creation on day 1, and so to the end. D is hidden and
  // B archived, so neither is listed.
  expect(keys()).toEqual([`group:${groupId}`, `dm:${c}`, `dm:${a}`])
  // A hidden D has no place in the ranking, so nothing can come after it and the page is empty.
  // With hidden entries included it ranks first, and the other three follow.
  expect([keys(d), keys(d, true)]).toEqual([[], [`group:${groupId}`, `dm:${c}`, `dm:${a}`]])
  expect(store.sidebar.archivedCount()).toBe(1)
  expect(() => store.sidebar.ensure(`dm:${b}`)).toThrow('Unknown active sidebar target')
})

test('opening shows a hidden chat, reading elsewhere does not', () => {
  const key = `dm:${createBot(store).id}`
  store.sidebar.update(key, { hiddenAt: time(1), unread: true })
  expect(store.sidebar.read(key)).toMatchObject({ hiddenAt: time(1), unread: false })
  expect(store.sidebar.open(key)).toMatchObject({ hiddenAt: null, unread: false, lastReadAt: expect.any(String) })
})

test('sections keep their order', () => {
  const [first, second] = [store.sidebar.createGroup('One'), store.sidebar.createGroup('Two')]
  expect([first.position, second.position]).toEqual([0, 1])
  // The gap stays open: the next section gets the highest position plus one, here 5.
  store.sidebar.updateGroup(first.id, { position: 4 })
  expect(store.sidebar.createGroup('Three').position).toBe(5)
  // The order is now Two at 1, One at 4 and Three at 5, so the page after Two holds the others.
  expect(store.sidebar.groups({ before: second.id }).map(({ name }) => name)).toEqual(['One', 'Three'])
  expect([store.sidebar.removeGroup(first.id), store.sidebar.removeGroup(first.id)]).toEqual([true, false])
  expect(() => store.sidebar.createGroup(' ')).toThrow()
})

test('a group waits while its newest plan of the cycle does', () => {
  const bot = createBot(store)
  const { groupId, topicId } = createGroup(store, [bot])
  const key = `group:${groupId}`
  const waiting = (): boolean | undefined => store.sidebar.ensure(key).waitingForPlan
  store.database.run("INSERT INTO group_cycles (group_id, cycle_id) VALUES (?, 'cycle')", groupId)
  const plan = (status: string, cycleId = 'cycle'): string => {
    const usage = { groupPlan: { id: crypto.randomUUID(), groupId, cycleId, status } }
    store.messages.create({ conversationId: topicId, role: 'assistant', botId: bot.id, content: '', status: 'done', usage })
    return usage.groupPlan.id
  }
  // Pending, but of a cycle that isn't the group's current one, so it doesn't count.
  plan('pending', 'earlier')
  expect(waiting()).toBe(false)
  const id = plan('pending')
  expect(waiting()).toBe(true)
  // The run carries the plan's id; once it exists, the plan itself no longer waits.
  insertRow(store, 'group_workflow_runs', { id, group_id: groupId, cycle_id: 'cycle', status: 'running' })
  expect(waiting()).toBe(false)

  // The second way to wait: a blocked step of the run that points to a message whose decision is
  // pending.
  const usage = { groupWorkflowDecision: { state: 'pending', groupId, workflowRunId: id, stepId: 's' } }
  const decision = store.messages.create({ conversationId: topicId, role: 'assistant', botId: bot.id, content: '', status: 'done', usage })
  const step = "INSERT INTO group_workflow_steps (workflow_run_id, step_id, status, decision_message_id) VALUES (?, 's', 'blocked', ?)"
  store.database.run(step, id, decision.id)
  expect(waiting()).toBe(true)
})
