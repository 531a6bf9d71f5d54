/*
 * Tests the messages repo against a real store, together with what a message changes around it:
 * the topic's title, the sidebar entry and the run's events. Each test starts with a new store,
 * one Bot and an empty direct topic, which the helpers write to as the person or as the Bot. Some
 * tests set up states by direct SQL or a second database connection.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'

import { Database } from '../base/database.ts'
import { databaseFile } from '../base/databaseFile.ts'
import { type Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore, insertRow } from '../testStore.ts'
import type { NewMessage } from './messagesRepo.ts'

let store: Store
let bot: Bot
let topic: string
beforeEach((test) => {
  store = createTestStore(test)
  bot = createBot(store)
  topic = store.topics.create({ botId: bot.id }).id
})

/**
 * The fields come last, so a test can replace any default, even the topic or the role.
 */
const say = (content: string, fields: Partial<NewMessage> = {}) =>
  store.messages.create({ conversationId: topic, role: 'user', content, status: 'done', ...fields })
const answer = (content: string, fields: Partial<NewMessage> = {}) => say(content, { role: 'assistant', ...fields })
const events = (runId: string): string[] => store.runEvents.publicPage(runId, 0).events.map(({ kind }) => kind)

test('a message reads back as it was written, and the first of the person names the topic', () => {
  answer('Welcome')
  expect(store.topics.get(topic)?.title).toBe('')
  const message = say('👋 hello to you all out there', { usage: { inputOrigin: 'user' } })
  expect(store.messages.get(message.id)).toEqual(message)
  // The title takes 20 characters by code point: the emoji counts as one though it fills two
  // UTF-16 units, so the cut falls after the 'o' of 'out'. The Bot's earlier message left the
  // title empty, and a title once set stays.
  expect(store.topics.get(topic)?.title).toBe('👋 hello to you all o')
  say('second')
  expect(store.topics.get(topic)?.title).toBe('👋 hello to you all o')
})

test('a Bot\'s message marks the sidebar unread, the person\'s own clears the mark, and both show a hidden chat', () => {
  const key = `dm:${bot.id}`
  const entry = () => store.sidebar.get(key)
  store.sidebar.update(key, { hiddenAt: new Date().toISOString() })
  answer('hi')
  expect(entry()).toMatchObject({ unread: true, hiddenAt: null })
  say('hello')
  expect(entry()?.unread).toBe(false)
  const run = createRun(store, { botId: bot.id, conversationId: topic })
  const reply = answer('files', { runId: run.id, markUnread: false })
  // By default a Bot's message would set the mark again and append a second finalized event.
  // Naming an earlier reply as the one it continues prevents both.
  answer('', { runId: run.id, usage: { attachmentContinuationOf: reply.id } })
  expect(entry()?.unread).toBe(false)
  expect(events(run.id)).toEqual(['run.created', 'message.finalized'])
})

test('a reply that streams is finalized once', () => {
  const run = createRun(store, { botId: bot.id, conversationId: topic })
  const reply = answer('', { status: 'streaming', runId: run.id })
  store.messages.update(reply.id, { content: 'partly' })
  expect(events(run.id)).toEqual(['run.created'])
  const done = store.messages.update(reply.id, { status: 'done', content: 'whole', usage: { tokens: 3 } })
  expect(done).toMatchObject({ content: 'whole', usage: { tokens: 3 }, runId: run.id })
  // Null clears the usage, while a missing key would keep it. The reply is no longer streaming, so
  // this update adds no event.
  expect(store.messages.update(reply.id, { usage: null })?.usage).toBeNull()
  expect(events(run.id)).toEqual(['run.created', 'message.finalized'])
})

test('what is said after the clock was set back stands below what was said before', () => {
  vi.useFakeTimers({ now: new Date('2040-01-01') })
  onTestFinished(() => void vi.useRealTimers())
  say('ahead')
  vi.setSystemTime(new Date('2030-01-01'))
  // Both get the 2040 time of the newest message in place of the earlier clock time; among the
  // three equal times the row order decides.
  for (const content of ['back', 'later']) say(content)
  expect(store.messages.list(topic).map(({ content }) => content)).toEqual(['ahead', 'back', 'later'])
})

test('pages come oldest first and go on where the last one began, also among equal times', () => {
  const createdAt = '2026-01-01T00:00:00.000Z'
  const ids = Array.from({ length: 5 }, (_, index) => say(String(index), { createdAt }).id)
  const page = (before?: string) => store.messages.list(topic, { before, limit: 2 }).map(({ content }) => content)
  // With five messages and a limit of 2, the cursor is the time together with the row id. Time
  // alone couldn't separate these messages, and the pages after the first would be empty.
  expect([page(), page(ids[3]), page(ids[1]), page(ids[0])]).toEqual([['3', '4'], ['1', '2'], ['0'], []])
  const other = store.topics.create({ botId: bot.id }).id
  // A cursor from another topic finds no row to compare with, so the page is empty and doesn't
  // fall back to the newest one.
  expect(store.messages.list(other, { before: ids[3] })).toEqual([])
  expect(store.messages.selection(topic, [ids[4] ?? '', ids[1] ?? '', bot.id]).map(({ content }) => content)).toEqual(['1', '4'])
  expect(() => store.messages.list(topic, { limit: 201 })).toThrow('Invalid message limit')
})

test('speakers are checked', () => {
  const bob = createBot(store, 'Bob')
  const group = createGroup(store, [bot]).topicId
  const cases: [Partial<NewMessage>, string][] = [
    [{ botId: bot.id }, 'User message cannot impersonate Bot'],
    [{ role: 'assistant', botId: bob.id }, 'Wrong DM Bot'],
    [{ role: 'assistant', conversationId: group }, 'Bot speaker required'],
    [{ role: 'assistant', conversationId: group, botId: bob.id }, 'Speaker is not a member'],
    [{ conversationId: group, mentions: [bot.id, bob.id] }, 'Mention is not a member'],
    [{ conversationId: bob.id }, 'Unknown conversation'],
  ]
  for (const [fields, reason] of cases) expect(() => say('x', fields), reason).toThrow(reason)
  // An archived Bot closes its direct topic to the person as well.
  store.bots.archive(bot.id)
  expect(() => say('x')).toThrow('Bot archived')
  expect(store.messages.list(topic)).toEqual([])
})

test('messages of an import show once it is complete and are never removed one by one', () => {
  const message = say('old')
  // The import is set by SQL, as a new message can't name one. Until the job is completed, get
  // finds nothing, and update, which reads through get, changes nothing.
  store.database.run('UPDATE messages SET import_id = ?', insertRow(store, 'import_jobs', { state: 'running' }))
  expect(store.messages.get(message.id)).toBeUndefined()
  expect(store.messages.update(message.id, { content: 'x' })).toBeUndefined()
  store.database.run("UPDATE import_jobs SET state = 'completed'")
  expect(store.messages.get(message.id)).toMatchObject({ imported: true })
  expect(() => store.messages.remove(message.id)).toThrow('import_topic_read_only')
})

test('facts in the usage of a run\'s replies', () => {
  const run = createRun(store, { botId: bot.id, conversationId: topic })
  const checkpoint = answer('a', { runId: run.id, usage: { kept: 1, executionPause: { reason: 'checkpoint', groupPlanId: 'p' } } })
  const question = answer('b', { runId: run.id, usage: { executionPause: { reason: 'needs_user', groupPlanId: 'p' } } })
  expect(store.messages.clearPlanCheckpoint(run.id, 'p').map(({ id, usage }) => [id, usage])).toEqual([[checkpoint.id, { kept: 1 }]])
  const plain = answer('c')
  // Three rows change: the run's two replies, and the plain one by its id, since it has no run.
  expect(store.messages.markQuietChat(run.id, plain.id)).toBe(3)
  expect(store.messages.get(plain.id)?.usage).toEqual({ quietChat: true })
  expect(store.messages.get(question.id)?.usage).toMatchObject({ quietChat: true, executionPause: { reason: 'needs_user' } })
})

test('writing goes on while somebody reads what the person typed', () => {
  const typed = Array.from({ length: 120 }, (_, number) => `text ${number}`)
  for (const text of typed) say(text, { usage: { inputOrigin: 'user' } })
  const other = new Database(databaseFile(store.dataFolder))
  const read: string[] = []
  // Each page is read whole before its texts are handed out, so no query is open while the loop
  // writes, here through two connections at texts 1, 41 and 81. What the program says meanwhile
  // has no input origin and isn't read.
  for (const text of store.messages.personTypedContent(topic)) {
    read.push(text)
    if (read.length % 40 !== 1) continue
    other.run('UPDATE bots SET description = ?', text)
    store.messages.update(say('the program').id, { content: 'changed' })
  }
  other.close()
  expect(read).toEqual(typed)
})

test('what the person typed, wrote later, and whether the Bot left a trace', () => {
  const first = say('typed', { usage: { inputOrigin: 'phone' } })
  say('forwarded', { usage: { inputOrigin: 'user', forward: {} } })
  say('by the program')
  expect([...store.messages.personTypedContent(topic)]).toEqual(['typed'])
  // Any later message of the person counts here, also the forwarded one and the one without an
  // input origin.
  expect(store.messages.hasUserAfter(first.id)).toBe(true)

  const run = createRun(store, { botId: bot.id, conversationId: topic })
  const empty = answer('', { runId: run.id, status: 'aborted' })
  // An empty reply whose run exists is no trace of work; the tool call added below makes it one.
  expect([store.messages.hasUserAfter(empty.id), store.messages.hasRecoveryHistory(bot.id, topic)]).toEqual([false, false])
  store.toolCalls.create({ messageId: empty.id, toolCallId: 'c', tool: 'read_file', summary: '' })
  expect(store.messages.hasRecoveryHistory(bot.id, topic)).toBe(true)
})
