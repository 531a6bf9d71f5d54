/*
 * Follows the outcome of a group task from its thread into the group's topic: publishing, reusing
 * a message that is already there, passing on a question, and the refusals. Every test starts with
 * a group of two bots and a finished task of one of them, in a thread below the topic. `reply`
 * plays a whole run of that bot, since the lookups under test join messages with their runs and
 * check the state of both.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'

import type { Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore, insertRow } from '../testStore.ts'

let store: Store
let member: Bot
let topicId: string
let threadId: string
let taskId: string
beforeEach((test) => {
  store = createTestStore(test)
  const lead = createBot(store, 'Lead')
  member = createBot(store, 'Member')
  const group = createGroup(store, [lead, member])
  topicId = group.topicId
  threadId = store.topics.createGroup(group.groupId, topicId).id
  // Written directly as 'done', because linking a result is refused for a task in another state.
  taskId = insertRow(store, 'group_tasks', {
    group_id: group.groupId,
    thread_conversation_id: threadId,
    topic_conversation_id: topicId,
    assignee_bot_id: member.id,
    created_by_bot_id: lead.id,
    title: 'Task',
    instructions: 'Do it',
    status: 'done',
    summary: 'All done',
    created_at: new Date().toISOString(),
  })
})

/** A finished reply of the member in the thread, with a file. */
function reply(content: string, usage: Record<string, string> | null = null, replyId?: string): string {
  const groupId = store.topics.get(threadId)?.groupId ?? null
  // The run names the group and the task, as `taskReplySource` compares both with the task's row.
  const run = createRun(store, { botId: member.id, conversationId: threadId, groupId, taskId })
  store.runs.start(run.id)
  const message = { id: replyId, conversationId: threadId, botId: member.id, role: 'assistant', content, status: 'streaming', runId: run.id } as const
  const { id } = store.messages.create(message)
  // The files' source is looked up through the message that a run names as its own, so the run has
  // to know its reply.
  store.runs.reply(run.id, id)
  const attachment = { id: crypto.randomUUID(), kind: 'file', name: 'a.txt', mimeType: 'text/plain', size: 1 } as const
  const path = `bots/${member.id}/attachments/${attachment.id}.txt`
  store.attachments.create({ messageId: id, attachment, path, ownerBotId: member.id })
  store.messages.update(id, { status: 'done', usage })
  // Only a run that is done with the stop reason 'stop' can give the task's answer.
  store.runs.finish(run.id, 'done', 'stop')
  return id
}
const files = (messageId: string): string[] => store.attachments.forMessages([messageId]).get(messageId)?.map(({ id }) => id) ?? []

test('a task\'s result is published once, with the files of its thread', () => {
  const replies = [reply('first'), reply('second', { taskReply: 'the answer' })]
  // The recorded `taskReply` wins over the content of the same message, which is 'second'.
  expect(store.taskResults.taskReply(taskId)).toBe('the answer')
  const result = store.taskResults.publishTaskResult(taskId)
  expect(result).toMatchObject({ conversationId: topicId, botId: member.id, content: 'All done', taskResult: { taskId, threadId } })
  expect(files(result.id).toSorted()).toEqual(replies.flatMap(files).toSorted())
  // The result exists by now, so the other text is ignored.
  expect(store.taskResults.publishTaskResult(taskId, { text: 'other' })).toEqual(result)
  expect(store.messages.list(topicId)).toHaveLength(1)
  expect([store.taskResults.hasTaskResult(taskId), store.taskResults.hasResultMessage(result.id)]).toEqual([true, true])
})

test('of replies with equal times the later one is the answer', () => {
  // This id sorts after practically any random one, so an order by id would wrongly prefer the
  // first reply.
  reply('first', null, 'ffffffff-ffff-4fff-bfff-ffffffffffff')
  const messageId = reply('second')
  store.database.run("UPDATE messages SET created_at = '2026-01-01T00:00:00.000Z'")
  expect(store.taskResults.taskReplySource(taskId)).toEqual({ messageId, text: 'second' })
})

test('a message that already says the same becomes the result, if its files are the same', () => {
  const said = { conversationId: topicId, botId: member.id, role: 'assistant', content: 'All done', status: 'done' } as const
  const earlier = store.messages.create(said)
  // With null the result has no files, and neither has the earlier message, so the two match.
  expect(store.taskResults.linkTaskResult(taskId, { attachmentSourceId: null }).id).toBe(earlier.id)
  expect(store.messages.get(earlier.id)?.taskResult).toEqual({ taskId, threadId })
  // Forgets the link but keeps the message, so that the next call has to search again.
  store.database.run('DELETE FROM group_task_results')
  // The text still matches, but the reply has one file and the earlier message none, so a new
  // message is made.
  const withFiles = store.taskResults.linkTaskResult(taskId, { attachmentSourceId: reply('files') })
  expect(withFiles.id).not.toBe(earlier.id)
})

test('a named message gives way to the result\'s text only when asked', () => {
  const source = store.messages.create({ conversationId: topicId, botId: member.id, role: 'assistant', content: 'working', status: 'done' })
  // Right author and finished, but it lies in the thread and not in the group's topic.
  expect(() => store.taskResults.linkTaskResult(taskId, { sourceId: reply('in the thread') })).toThrow('Wrong task result source')
  expect(store.taskResults.linkTaskResult(taskId, { sourceId: source.id, replaceContent: true }).content).toBe('All done')
  // The task's state is checked before a recorded result is looked up, so even a task that has one
  // is refused.
  store.database.run("UPDATE group_tasks SET status = 'open'")
  expect(() => store.taskResults.linkTaskResult(taskId)).toThrow('Wrong task result identity')
})

test('a question in the thread is passed on to the group', () => {
  const option = (id: string) => ({ id, label: id, description: id })
  const pause = { reason: 'needs_user', summary: '', question: { prompt: 'Which?', options: [option('a'), option('b')], recommendedId: 'a' } }
  const source = reply('Which?')
  store.messages.update(source, { usage: { executionPause: pause } })
  const result = store.taskResults.publishTaskResult(taskId)
  // The copy names the message in the thread where the question was asked.
  expect(result.usage).toEqual({ executionPause: { ...pause, sourceMessageId: source } })
})
