/*
 * Runs combinations of ids through the target schema: a Bot or a group must own the chat, never
 * both, and a thread counts only beside a group.
 */
import { expect, it } from 'vitest'

import { ChatTargetSchema } from './route.ts'

const id = crypto.randomUUID()

it.each([
  [{ botId: id }, true],
  [{ botId: id, topicId: id }, true],
  [{ groupId: id, topicId: id }, true],
  [{ groupId: id, threadId: id, topicId: id }, true],
  [{}, false],
  [{ topicId: id }, false],
  [{ threadId: id }, false],
  [{ botId: id, groupId: id }, false],
  [{ botId: id, threadId: id }, false],
])('a chat is named by %j: %s', (target, isValid) => {
  expect(ChatTargetSchema.safeParse(target).success).toBe(isValid)
})
