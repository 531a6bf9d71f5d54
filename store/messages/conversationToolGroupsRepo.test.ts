/*
 * Tests how tool groups are kept in the usage of a Bot's replies and read back for a topic. Before
 * each test a new store, Bot and topic are made; replies are written through the messages repo,
 * then remembered or listed through the tool groups repo.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Message } from '#contract/chat/message.ts'

import type { Store } from '../store.ts'
import { createBot, createTestStore } from '../testStore.ts'

let store: Store
let botId: string
let conversationId: string
beforeEach((test) => {
  store = createTestStore(test)
  botId = createBot(store).id
  conversationId = store.topics.create({ botId }).id
})

const reply = (usage: Message['usage'] = null, runId: string | null = crypto.randomUUID()): string =>
  store.messages.create({ conversationId, role: 'assistant', content: '', status: 'done', runId, usage }).id

test('the groups of the latest replies come first, each once', () => {
  reply({ toolGroups: ['a', 'b'] })
  const latest = reply({ tokens: 5, toolGroups: ['old'] })
  store.toolGroups.remember(latest, botId, conversationId, ['b', 'c'])
  reply({ toolGroups: ['1', '2', '3', '4'] })
  reply({ toolGroups: ['no run'] }, null)
  reply('text')
  // 'b' and 'c' replaced 'old' in the later reply, and the second 'b' is dropped. Four groups
  // exceed the limit of three and count as none, the reply without a run isn't selected, and a
  // text as usage has no groups.
  expect(store.toolGroups.recent(botId, conversationId)).toEqual(['b', 'c', 'a'])
  expect(store.messages.get(latest)?.usage).toEqual({ tokens: 5, toolGroups: ['b', 'c'] })
})

test('only the Bot\'s own reply in the topic keeps groups', () => {
  const [id, unasked] = [reply(), reply(null, null)]
  const question = store.messages.create({ conversationId, role: 'user', content: '', status: 'done' }).id
  const remember = (messageId: string, bot = botId, topic = conversationId) => () => store.toolGroups.remember(messageId, bot, topic, ['a'])
  for (const attempt of [remember(unasked), remember(question), remember('gone'), remember(id, 'other'), remember(id, botId, 'other')]) {
    expect(attempt).toThrow('tool_groups_scope_changed')
  }
  // Four names are one too many, a name can't be empty, and 101 characters are one over the limit.
  for (const groups of [['a', 'b', 'c', 'd'], [''], ['x'.repeat(101)]]) {
    expect(() => store.toolGroups.remember(id, botId, conversationId, groups)).toThrow()
  }
  expect(store.messages.get(id)?.usage).toBeNull()
})
