/*
 * Follows background commands through their life in a test store: started, ended once, perhaps
 * left uncertain by a restart, listed, paged and pruned. Each test gets a new store with one Bot
 * and one topic, and `start` puts running commands into it. Times are given as small day numbers,
 * so that order and age can be worked out by hand.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createGroup, createTestStore, insertRow } from '../testStore.ts'
import type { CommandQuery } from './backgroundCommandsRepo.ts'

let store: Store
let botId: string
let conversationId: string
beforeEach((test) => {
  store = createTestStore(test)
  botId = createBot(store).id
  conversationId = store.topics.create({ botId }).id
})

/**
 * Counts days from the start of 1970, so `time(1)` is 1970-01-02T00:00:00.000Z.
 */
const time = (day: number): string => new Date(day * 86_400_000).toISOString()
/**
 * Inserts a running command, by default in the topic of the Bot. `place` is spread after the
 * defaults, so a null conversation replaces the topic.
 */
function start(day = 0, place: { conversationId?: string | null; groupId?: string } = {}): string {
  const id = crypto.randomUUID()
  const call = { botId, runId: crypto.randomUUID(), toolCallId: 'call', command: 'serve', logPath: 'log' }
  store.backgroundCommands.insert({ ...call, conversationId, groupId: null, ...place, id, startedAt: time(day) })
  return id
}
const exited = { status: 'exited', stopReason: null, exitCode: 0 } as const
const unverified = { status: 'stopped', stopReason: 'restart_unverified', exitCode: null } as const
const processes = { group: 41, processes: [{ pid: 42, started: '10:00' }] }

test('the first end of a command counts', () => {
  const id = start()
  expect(store.backgroundCommands.conversationBusy(conversationId)).toBe(true)
  store.backgroundCommands.finish(id, exited, time(1))
  // This changes nothing, because `finish` only touches a row that is still running.
  store.backgroundCommands.finish(id, { status: 'stopped', stopReason: 'user', exitCode: null }, time(2))
  expect(store.backgroundCommands.get(id)).toMatchObject({ ...exited, startedAt: time(0), endedAt: time(1) })
  expect(store.backgroundCommands.conversationBusy(conversationId)).toBe(false)
  store.database.run("UPDATE background_commands SET stop_reason = 'unheard of' WHERE id = ?", id)
  expect(store.backgroundCommands.get(id)?.stopReason).toBeNull()
})

test('what a restart may not have stopped is kept with its processes until that is certain', () => {
  const [stopped, uncertain] = [start(), start()]
  for (const id of [stopped, uncertain]) store.backgroundCommands.setProcesses(id, processes)
  expect(store.backgroundCommands.running()).toMatchObject([processes, processes])
  // The pid of 0 fails the schema before anything is written, so the processes stored above remain
  // for the checks below.
  expect(() => store.backgroundCommands.setProcesses(stopped, { group: 1, processes: [{ pid: 0, started: '' }] })).toThrow()

  store.backgroundCommands.finish(stopped, { status: 'stopped', stopReason: 'restart', exitCode: null }, time(0))
  store.backgroundCommands.finish(uncertain, unverified, time(0))
  expect(store.backgroundCommands.running()).toEqual([])
  expect(store.backgroundCommands.unverified()).toMatchObject([{ id: uncertain, ...processes }])
  // The cursor is exclusive: after its own id, the only uncertain command no longer shows up.
  expect(store.backgroundCommands.unverified(uncertain)).toEqual([])
  expect(store.backgroundCommands.conversationBusy(conversationId)).toBe(true)

  // Measured from the present, both ends in 1970 are far too old. Only the certain one goes, since
  // an uncertain stop is exempt from pruning.
  store.backgroundCommands.prune()
  expect([stopped, uncertain].map((id) => store.backgroundCommands.get(id)?.id)).toEqual([undefined, uncertain])
  store.backgroundCommands.confirmStopped(uncertain)
  expect(store.backgroundCommands.get(uncertain)?.stopReason).toBe('restart')
  expect([store.backgroundCommands.hasUnverified(), store.backgroundCommands.conversationBusy(conversationId)]).toEqual([false, false])
})

test('only ended commands of the last 30 days are kept', () => {
  const [running, old, recent] = [start(), start(), start()]
  store.backgroundCommands.finish(old, exited, time(9))
  store.backgroundCommands.finish(recent, exited, time(11))
  // On day 40 the limit lies at day 10, so the end on day 9 goes and the one on day 11 stays. The
  // running command stays although it started on day 0.
  store.backgroundCommands.prune(40 * 86_400_000)
  expect([running, old, recent].map((id) => store.backgroundCommands.get(id) !== undefined)).toEqual([true, false, true])
})

test('a Bot\'s list has the running commands first, then the latest', () => {
  const [ended, running, endedLater, elsewhere] = [start(3), start(1), start(2), start(0, { conversationId: null })]
  store.backgroundCommands.finish(ended, exited, time(4))
  store.backgroundCommands.finish(endedLater, exited, time(5))
  // The running ones are ordered by start (day 1, then day 0), the ended ones by end (day 5, then
  // day 4), whatever their start was.
  expect(store.backgroundCommands.list(botId).map(({ id }) => id)).toEqual([running, elsewhere, endedLater, ended])
  // Three commands belong to this conversation, yet a limit of 0 gives one row: it is raised to
  // one instead of giving none.
  expect(store.backgroundCommands.list(botId, 0, conversationId).map(({ id }) => id)).toEqual([running])
})

test('pages across Bots tell where each command was started', () => {
  const bot = store.bots.get(botId)
  const { groupId, topicId } = createGroup(store, bot ? [bot] : [])
  const times = { created_at: time(0), updated_at: time(0) }
  const thread = insertRow(store, 'conversations', { kind: 'thread', group_id: groupId, thread_of: topicId, ...times })
  // The title of 300 characters is there to be cut to 200 in the place of the thread.
  insertRow(store, 'group_tasks', {
    group_id: groupId, topic_conversation_id: topicId, thread_conversation_id: thread, assignee_bot_id: botId, created_by_bot_id: botId,
    title: 'x'.repeat(300), instructions: '', created_at: time(0),
  })
  const topic = start(4)
  const group = start(3, { groupId, conversationId: topicId })
  const task = start(2, { groupId, conversationId: thread })
  const nowhere = start(1, { conversationId: null })
  const page = (query: Partial<CommandQuery> = {}) => store.backgroundCommands.page({ state: 'running', ...query })
  expect(page().map(({ id, place }) => [id, place])).toEqual([
    [topic, { kind: 'topic', title: '', groupName: null }],
    [group, { kind: 'group', title: 'Team', groupName: 'Team' }],
    [task, { kind: 'thread', title: 'x'.repeat(200), groupName: 'Team' }],
    [nowhere, null],
  ])
  const ids = (query: Partial<CommandQuery>) => page(query).map(({ id }) => id)
  expect(ids({ before: group, limit: 1 })).toEqual([task])
  expect(ids({ groupId, from: time(3) })).toEqual([group])
  // An empty list of ids matches nothing, unlike a missing one. The order of the ids given has no
  // influence on the order of the page.
  expect([ids({ ids: [] }), ids({ ids: [nowhere, topic] })]).toEqual([[], [topic, nowhere]])
  // Ended commands are paged by their end, which a running command doesn't have, so it can't serve
  // as a cursor here.
  expect(() => ids({ state: 'ended', before: topic })).toThrow('Unknown background cursor')
  // The cursor has to belong to the group that is asked for, and this command was started outside
  // it.
  expect(() => ids({ groupId, before: topic })).toThrow('Unknown background cursor')
  store.backgroundCommands.finish(topic, exited)
  // The cursor still works in the running list after its command has ended, because its start time
  // is what counts there.
  expect([ids({ state: 'ended' }), ids({ before: topic })]).toEqual([[topic], [group, task, nowhere]])
})
