/*
 * Tests the groups repository against a fresh test store for each test, mostly through the store's
 * public methods and with plain SQL where a state has to be forced. Seven Bots are ready in every
 * test, and the helper that creates groups takes the first few of them, so by default Ann
 * coordinates. Only the date is faked: time stands still until a test moves it on, which makes
 * timestamps exact and orders by time predictable.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group, NewGroup } from '#contract/groups/group.ts'

import type { Store } from '../store.ts'
import { createBot, createTestStore, insertRow } from '../testStore.ts'

let store: Store
let bots: Bot[]
let ids: string[]
beforeEach((test) => {
  store = createTestStore(test)
  // Seven Bots are one more than a group can seat, which the test of a full group needs.
  bots = ['Ann', 'Bob', 'Cleo', 'Dan', 'Eve', 'Fay', 'Gus'].map((name) => createBot(store, name))
  ids = bots.map(({ id }) => id)
  vi.useFakeTimers({ toFake: ['Date'] })
  // Vitest runs a function returned from beforeEach as cleanup after the test, so the real clock
  // comes back even when a test fails.
  return () => void vi.useRealTimers()
})

/**
 * The spaces around the name are deliberate: the first test expects it trimmed to Team.
 */
const create = (count = 3, fields: Partial<NewGroup> = {}): Group => store.groups.create({ name: ' Team ', botIds: ids.slice(0, count), ...fields })
/**
 * Without a step between two changes both would carry the same timestamp, and a changed updatedAt
 * could not be told from an old one.
 */
const later = (): void => void vi.advanceTimersByTime(1000)
const count = (table: string): number => store.database.get<{ count: number }>(`SELECT count(*) AS count FROM ${table}`)?.count ?? 0

test('a new group has its main topic, its place in the sidebar and its settings', () => {
  const group = create()
  expect(group).toMatchObject({
    name: 'Team',
    coordinatorBotId: ids[0],
    announcement: '',
    autoRoundLimit: 8,
    externalAgentStepContext: true,
    paused: false,
    workplace: { kind: 'coordinator' },
    conversationId: store.topics.forGroup(group.id)?.id,
    folders: [],
    workspaceRevision: 0,
    members: [0, 1, 2].map((position) => ({ botId: ids[position], position })),
  })
  expect(store.groups.get(group.id)).toEqual(group)
  expect(store.sidebar.get(`group:${group.id}`)?.waitingForPlan).toBe(false)
})

test('the main Bot coordinates, or else the first that can', () => {
  const main = store.bots.ensureMainBot()
  const agent = createBot(store, 'Agent', { kind: 'agent' })
  const image = createBot(store, 'Image', { category: 'image', imageMode: 'text-to-image', modelProvider: 'p', modelId: 'm' })
  const coordinator = (botIds: (string | undefined)[], coordinatorBotId?: string): string =>
    store.groups.create({ name: 'x', botIds: botIds.map(String), coordinatorBotId }).coordinatorBotId
  // The main Bot wins although it comes last, after a chat Bot that could coordinate too.
  expect(coordinator([ids[0], image.id, main.id])).toBe(main.id)
  // The agent and the image Bot are passed over, so the third in the list is chosen.
  expect(coordinator([agent.id, image.id, ids[1]])).toBe(ids[1])
  expect(() => coordinator([agent.id, image.id])).toThrow('Coordinator must be a member')
  expect(() => coordinator([ids[0], ids[1]], ids[2])).toThrow('Coordinator must be a member')
  expect(() => coordinator([ids[0], agent.id], agent.id)).toThrow('agent_coordinator_unsupported')
  expect(() => coordinator([ids[0], image.id], image.id)).toThrow('image_coordinator_unsupported')
  expect(() => coordinator([ids[0], ids[0]])).toThrow('Duplicate member')
})

test('a group works only in a folder of one of its members, and nothing is left of one that can not be made', () => {
  const folderId = insertRow(store, 'working_folders', { bot_id: ids[1] ?? '', path: '/x', association: 'user' })
  const folder = (botId = '', id = folderId) => ({ workplace: { kind: 'folder', botId, folderId: id } }) as const
  // The first workplace pairs a member with a folder of another Bot; the second is a home folder,
  // but of a Bot outside the group.
  for (const workplace of [folder(ids[0]), folder(ids[5], 'home')]) expect(() => create(3, workplace)).toThrow('Invalid group workplace')
  // The workplace is checked after the rows are written, so the zeros prove that the transaction
  // took them back.
  expect(['groups', 'group_members', 'conversations', 'sidebar_entries'].map(count)).toEqual([0, 0, 0, 0])

  const { id, members } = create(3, folder(ids[1]))
  // Three members are one above the minimum and Ann coordinates, so only the folder can be what
  // holds this member.
  expect(() => store.groups.removeMember(id, members[1]?.botId ?? '')).toThrow('Cannot remove required member')
})

test('a change keeps what it does not name', () => {
  const { id } = create(3, { externalAgentStepContext: false, announcement: 'Hello' })
  later()
  const changed = store.groups.update(id, { paused: true, coordinatorBotId: ids[1] })
  expect(changed).toMatchObject({ announcement: 'Hello', externalAgentStepContext: false, paused: true, coordinatorBotId: ids[1] })
  expect(changed?.updatedAt).toBe(new Date().toISOString())
  expect(store.groups.get(id)).toEqual(changed)

  store.bots.archive(ids[1] ?? '')
  // Even a new name is refused while the coordinator is archived; the next call passes because it
  // names another one.
  expect(() => store.groups.update(id, { name: 'x' })).toThrow('Unknown active Bot')
  expect(store.groups.update(id, { coordinatorBotId: ids[2] })?.coordinatorBotId).toBe(ids[2])
  expect(() => store.groups.update(id, { coordinatorBotId: ids[3] })).toThrow('Coordinator must be a member')
  // A Bot's id belongs to no group, and an unknown group gives undefined here instead of an error.
  expect(store.groups.update(ids[0] ?? '', {})).toBeUndefined()
})

test('members take the lowest free seat, also when they come back', () => {
  const { id } = create(4)
  const [, bob = '', , , eve = '', fay = '', gus = ''] = ids
  const seats = (group: Group): string[] => group.members.map(({ botId, position }) => `${position}${bots.find((bot) => bot.id === botId)?.name[0]}`)
  store.groups.removeMember(id, bob)
  // Bob's leaving freed seat 1, and Eve gets it rather than seat 4.
  expect(seats(store.groups.addMember(id, eve))).toEqual(['0A', '1E', '2C', '3D'])
  later()
  const group = store.groups.addMember(id, bob)
  // Seats 0 to 3 are taken by now, so Bob returns to seat 4 and not to his old one, with a new
  // joining time.
  expect(group.members.at(-1)).toEqual({ botId: bob, position: 4, joinedAt: new Date().toISOString() })
  later()
  // The clock has moved, so equality also shows that adding a present member leaves updatedAt
  // alone.
  expect(store.groups.addMember(id, bob)).toEqual(group)
  store.groups.addMember(id, fay)
  expect(() => store.groups.addMember(id, gus)).toThrow('Group is full')
  // Four first members, Eve and Fay make six rows: Bob's return used his old row again.
  expect(count('group_members')).toBe(6)
})

test('a member stays while the group needs it', () => {
  const { id } = create(3)
  const [ann = '', bob = '', cleo = ''] = ids
  expect(() => store.groups.removeMember(id, ann)).toThrow('Cannot remove required member')
  const task = store.groupTasks.create({ groupId: id, assigneeBotId: bob, createdByBotId: ann, title: 't', instructions: 'i' })
  expect(() => store.groups.removeMember(id, bob)).toThrow('Cancel member tasks first')
  store.groupTasks.finish(task.id, bob, 'done')
  store.groups.removeMember(id, bob)
  // Only Ann and Cleo are left, and a group can't shrink below two.
  expect(() => store.groups.removeMember(id, cleo)).toThrow('Cannot remove required member')
  expect(store.groups.idsForBot(bob)).toEqual([])
  expect(store.groups.forBot(cleo).map((group) => group.id)).toEqual([id])
})

test('lists go by the last change of the main topic, active and archived groups apart', () => {
  const groups = ['alpha', 'Beta', 'gamma'].map((name) => {
    later()
    return create(2, { name })
  })
  const [alpha, beta, gamma] = groups.map(({ id }) => id)
  later()
  // Only the topic's time changes, not the group's own, so alpha coming first shows which of them
  // the order follows.
  store.database.run('UPDATE conversations SET updated_at = ? WHERE group_id = ?', new Date().toISOString(), alpha ?? '')
  const list = (...page: Parameters<typeof store.groups.list>): string[] => store.groups.list(...page).map(({ name }) => name)
  expect(list()).toEqual(['alpha', 'gamma', 'Beta'])
  expect(list({ limit: 1, before: alpha })).toEqual(['gamma'])
  expect(list({ query: 'BET' })).toEqual(['Beta'])

  expect(store.groups.setArchived(beta ?? '', true)).toMatchObject({ paused: true, archivedAt: new Date().toISOString() })
  expect(list({ archived: true })).toEqual(['Beta'])
  // An active group can't mark a place in the archived list, so the page is empty.
  expect(list({ archived: true, before: gamma })).toEqual([])
  // Restoring clears the archive time but doesn't resume the group.
  expect(store.groups.setArchived(beta ?? '', false)).toMatchObject({ paused: true, archivedAt: null })
})

test('a removed group leaves nothing but its files to the caller', () => {
  const { id, conversationId } = create(3)
  // A second group shows that removal touches nothing beyond its own group.
  const kept = create(2)
  const [ann = '', bob = ''] = ids
  const task = store.groupTasks.create({ groupId: id, assigneeBotId: bob, createdByBotId: ann, title: 't', instructions: 'i' })
  const message = { conversationId: task.threadConversationId, botId: bob, role: 'assistant', content: '', status: 'done' } as const
  const messageId = store.messages.create(message).id
  store.botSessions.set(bob, conversationId, 'bob.jsonl')
  for (const key of [`group-plan-attempts:${id}`, `group-verification-unstarted:${id}:a:b`, `group-verification-unstarted:${kept.id}:a:b`]) {
    store.database.run('INSERT INTO settings VALUES (?, ?)', key, 'x')
  }
  const at = new Date().toISOString()
  // No status is given, and the row counts as pending until it is denied below.
  const approval = insertRow(store, 'approvals', { bot_id: bob, message_id: messageId, created_at: at, expires_at: at })
  expect(() => store.groups.remove(id)).toThrow('Cancel pending approvals before deletion')
  store.database.run("UPDATE approvals SET status = 'denied' WHERE id = ?", approval)

  expect(store.groups.remove(id).sessionFiles).toEqual(['bob.jsonl'])
  // What is left belongs to the kept group: itself, two members, one conversation and one sidebar
  // entry.
  expect(['groups', 'group_members', 'conversations', 'group_tasks', 'messages', 'approvals', 'sidebar_entries'].map(count)).toEqual([
    1, 2, 1, 0, 0, 0, 1,
  ])
  expect(store.database.all('SELECT key FROM settings')).toEqual([{ key: `group-verification-unstarted:${kept.id}:a:b` }])
  expect(() => store.groups.remove(id)).toThrow('Unknown group')
})
