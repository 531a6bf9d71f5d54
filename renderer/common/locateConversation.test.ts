/*
 * Runs locateConversation on one of two connected peers while the other answers through handlers
 * that each test registers. The tests go through the places where an owner can turn up: a group's
 * current conversation, the thread of a group's task, a Bot's topics and the last message of the
 * history. The last test also covers a search without a result and one that was aborted.
 */
import { expect, test } from 'vitest'

import { GroupMethods } from '#contract/groups/methods.ts'
import { GroupTaskMethods } from '#contract/groups/taskMethods.ts'
import { Methods } from '#contract/methods.ts'

import { locateConversation } from './locateConversation.ts'
import { connectedPeers } from './testPeers.ts'

const { 'bots.list': bots, 'topics.list': topics, 'chat.history': history } = Methods
const methods = { ...GroupMethods, ...GroupTaskMethods, 'bots.list': bots, 'topics.list': topics, 'chat.history': history }
const now = new Date().toISOString()
const id = (): string => crypto.randomUUID()
const signal = new AbortController().signal
const wanted = id()

const topic = (botId: string, topicId: string) =>
  ({ id: topicId, kind: 'dm', botId, veskSessionFile: null, createdAt: now, updatedAt: now }) as const
const task = (groupId: string, threadConversationId: string) =>
  ({
    id: id(), groupId, threadConversationId, assigneeBotId: id(), createdByBotId: id(), title: 'Read', instructions: 'Read',
    status: 'open', summary: null, createdAt: now, finishedAt: null,
  }) as const

test('the current conversation of a known group needs no question', async () => {
  // No handler is registered, so the place has to come from the group passed in.
  const [peer] = connectedPeers(methods, {})
  const group = { id: id(), conversationId: wanted }
  await expect(locateConversation(peer, wanted, signal, { bots: [], groups: [group] })).resolves.toEqual({ name: 'chat', groupId: group.id })
})

test('the thread of a task is found on a later page', async () => {
  const [peer, brain] = connectedPeers(methods, {})
  const groups = [id(), id()].map((groupId) => ({ id: groupId, conversationId: id() }))
  const owner = groups[1]?.id ?? ''
  // A full page of 200 tasks without the wanted thread. The handler gives the next page only when
  // `before` is the id of this page's last task, so the search has to page on from there.
  const first = Array.from({ length: 200 }, () => task(owner, id()))
  brain.handle('groups.tasks', ({ groupId, before }) => {
    if (groupId !== owner) return []
    return before === first.at(-1)?.id ? [task(owner, wanted)] : first
  })
  await expect(locateConversation(peer, wanted, signal, { bots: [], groups }))
    .resolves.toEqual({ name: 'chat', groupId: owner, threadId: wanted })
})

// The likely Bot is also in the list, so `asked` would show it twice if it were not left out the
// second time.
test('among Bots the first of the list wins, not the quickest, and each is asked once', async () => {
  const [peer, brain] = connectedPeers(methods, {})
  const known = [id(), id(), id()].map((botId) => ({ id: botId }))
  const [likely = '', slow = '', quick = ''] = known.map((bot) => bot.id)
  const asked: string[] = []
  const answered = Promise.withResolvers<void>()
  brain.handle('topics.list', async ({ botId }) => {
    asked.push(botId)
    // The slow Bot answers only once the quick one has been asked. Asking them one after the other
    // would therefore never finish, and taking the first answer to arrive would give the quick
    // Bot, which has the topic too.
    if (botId === slow) await answered.promise
    if (botId === quick) answered.resolve()
    return botId === likely ? [] : [topic(botId, wanted)]
  })
  await expect(locateConversation(peer, wanted, signal, { bots: known, groups: [] }, likely))
    .resolves.toEqual({ name: 'chat', botId: slow, topicId: wanted })
  expect(asked).toEqual([likely, slow, quick])
})

test('without lists of topics the last message tells, and without any owner the search fails', async () => {
  const [peer, brain] = connectedPeers(methods, {})
  const botId = id()
  brain.handle('bots.list', () => [])
  // The answer is the same whatever is asked, so for the random id below the message belongs to
  // another conversation and proves no owner.
  brain.handle('chat.history', () => [
    { id: id(), conversationId: wanted, role: 'user', content: '', status: 'done', runId: null, errorCode: null, usage: null, createdAt: now, updatedAt: now },
  ])
  const places = { bots: [{ id: botId }], groups: [] }
  await expect(locateConversation(peer, wanted, signal, places)).resolves.toEqual({ name: 'chat', botId })
  await expect(locateConversation(peer, id(), signal, places)).rejects.toThrow('Conversation owner unavailable')
  // The same search succeeded above; with a signal that has already ended it must reject with the
  // signal's own reason.
  const ended = AbortSignal.abort(new Error('left'))
  await expect(locateConversation(peer, wanted, ended, places)).rejects.toThrow('left')
})
