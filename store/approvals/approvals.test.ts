/*
 * Checks approval cards, lasting grants and permission settings against a test store that is made
 * anew for each test. Cards are made through a helper that first builds the run, message and tool
 * call to which a card belongs. Some tests then change rows by SQL, to backdate a card or damage
 * its JSON, which the repositories offer no method for. The results are read back through the
 * repositories, so the queries and the handling of unreadable rows are checked together.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'

import type { Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore } from '../testStore.ts'
import type { NewApproval } from './approvalsRepo.ts'

let store: Store
let bot: Bot
let topicId: string
beforeEach((test) => {
  store = createTestStore(test)
  bot = createBot(store)
  topicId = store.topics.create({ botId: bot.id }).id
})

/**
 * A minute ahead, so a card made with it does not expire while a test runs.
 */
const soon = new Date(Date.now() + 60_000).toISOString()
const past = '2026-01-01T00:00:00.000Z'

/**
 * The tool call must exist before the card, because creating the card writes its id into that row.
 * The given fields are spread last and so replace the defaults, and conversationId also decides
 * where the run and message are made.
 */
function ask(card: Partial<NewApproval> = {}): string {
  const conversationId = card.conversationId ?? topicId
  const { id: runId } = createRun(store, { botId: bot.id, conversationId })
  const { id: messageId } = store.messages.create({ conversationId, role: 'assistant', botId: bot.id, content: '', status: 'streaming', runId })
  store.toolCalls.create({ messageId, toolCallId: 'call', tool: 'run_command', summary: 'ls' })
  const question = { category: 'run_command', risk: 'normal', title: 'Run ls', canRemember: true } as const
  const place = { botId: bot.id, conversationId, runId, messageId, toolCallId: 'call' }
  return store.approvals.create({ ...place, ...question, facts: [], expiresAt: soon, isolation: { available: true }, ...card }).id
}
const ids = (approvals: readonly { id: string }[]): string[] => approvals.map(({ id }) => id)

test('a card is answered once, and its tool call shows the answer', () => {
  const id = ask()
  const asked = store.approvals.get(id)
  expect(ids(store.approvals.pending({ botId: bot.id, source: 'chat' }))).toEqual([id])
  expect(store.approvals.pending({ source: 'routine' })).toEqual([])
  expect(store.approvals.resolve(id, 'allowed', { remembered: true })).toMatchObject({ ...asked, status: 'allowed', remembered: true, resolvedAt: expect.any(String) })
  // The update touches only pending rows, so the second answer changes nothing and leaves the
  // first in place.
  expect(store.approvals.resolve(id, 'denied')).toBeUndefined()
  expect(store.approvals.pending()).toEqual([])
  expect(store.messages.get(asked?.messageId ?? '')?.tools).toMatchObject([{ approval: { status: 'allowed', remembered: true } }])
  const kinds = store.runEvents.publicPage(asked?.runId ?? '', 0).events.map(({ kind }) => kind)
  // Only the last two kinds are compared, so other events of the run may come before them.
  expect(kinds.slice(-2)).toEqual(['approval.requested', 'approval.resolved'])
})

test('past its time a card ends or waits on, as its kind is', () => {
  // Both cards are past their time, but only a change of settings ends by its category; the
  // command waits on. The third card is not yet due and belongs in neither list.
  const paused = ask({ expiresAt: past })
  const ending = ask({ expiresAt: past, category: 'settings_change', canRemember: false })
  ask()
  expect([ids(store.approvals.expired()), ids(store.approvals.paused(topicId))]).toEqual([[ending], [paused]])
  // A paused card is still pending, which is why it can be resolved at all.
  expect(store.approvals.resolve(paused, 'cancelled', { superseded: true })?.superseded).toBe(true)
  expect(store.approvals.paused(topicId)).toEqual([])
})

test('a group shows the cards of its topic and leads to the one that has waited longest', () => {
  const { groupId, topicId: main } = createGroup(store, [bot])
  const thread = store.topics.createGroup(groupId, main).id
  const [first, second] = [ask({ conversationId: thread }), ask({ conversationId: main })]
  // Both cards may be created within the same millisecond, so the first is moved back to make the
  // order certain.
  store.database.run('UPDATE approvals SET created_at = ? WHERE id = ?', past, first)
  // This card stands in the Bot's own topic and must show up in none of the group's results.
  ask()
  // The card stands in the thread, but the topic named is the main one above it.
  expect(store.approvals.focus(groupId)).toEqual({ topicId: main, approvalId: first })
  expect(ids(store.approvals.timeline(groupId, main))).toEqual([second, first])
  // The card given as before is the cursor and is itself left out.
  expect(ids(store.approvals.timeline(groupId, main, { before: second }))).toEqual([first])
  // Times are compared as text, so a bare day can be the bound; the backdated card sorts before
  // it.
  expect(ids(store.approvals.timeline(groupId, main, { since: '2026-02-01' }))).toEqual([second])
})

test('a grant is there once, for the Bot or for it in one group, until it is revoked', () => {
  const { groupId } = createGroup(store, [bot])
  const web = { botId: bot.id, category: 'web', scope: { kind: 'domain', domain: 'example.org' } } as const
  const own = store.grants.create(web)
  // An equal scope in the same place returns the stored grant, with its id and time, and adds no
  // row.
  expect(store.grants.create(web)).toEqual(own)
  const inGroup = store.grants.create({ ...web, groupId })
  // The two places do not mix: in the group the Bot's own grant does not count, and outside it the
  // group's does not.
  expect([store.grants.inForce(bot.id, null, 'web'), store.grants.inForce(bot.id, groupId, 'web')]).toEqual([[own], [inGroup]])
  expect(() => store.grants.create({ ...web, category: 'read_messages' })).toThrow('Grant scope does not match category')
  // The second call finds no row still in force and reports false.
  expect([store.grants.revoke(own.id), store.grants.revoke(own.id)]).toEqual([true, false])
  expect(store.grants.list({ botId: bot.id })).toEqual([inGroup])
})

test('a damaged card or grant can be used for nothing, and hides no other', () => {
  const [damaged, whole] = [ask(), ask()]
  const [web, sites] = ['a.example', 'b.example'].map((domain) => store.grants.create({ botId: bot.id, category: 'web', scope: { kind: 'domain', domain } }))
  // A lone brace is no valid JSON, so the row stays in the table but is passed over on reading.
  store.database.run("UPDATE approvals SET request = '{' WHERE id = ?", damaged)
  store.database.run("UPDATE grants SET scope = '{' WHERE id = ?", web?.id ?? '')
  expect([ids(store.approvals.pending()), store.approvals.get(damaged)]).toEqual([[whole], undefined])
  expect(store.grants.inForce(bot.id, null, 'web')).toEqual([sites])
})

test('a Bot or a group decides differently until that is taken back', () => {
  const { groupId } = createGroup(store, [bot, createBot(store, 'Bob')])
  const { permissions } = store
  // Without a Bot or group this sets the general levels, on which the two calls below build.
  permissions.set({ levels: { web: 'always', run_command: 'never' }, network: { allowAll: false, domains: ['example.org'] } })
  permissions.set({ botId: bot.id, levels: { web: 'never' }, network: { allowAll: true } })
  permissions.set({ groupId, levels: { write_file: 'always' } })
  // The Bot sets only allowAll, so the domains still come from the general settings, as does the
  // level for run_command.
  expect(permissions.effective({ botId: bot.id })).toMatchObject({ levels: { web: 'never', run_command: 'never' }, network: { allowAll: true, domains: ['example.org'] } })
  expect(permissions.effective({ groupId })).toMatchObject({ levels: { web: 'always', write_file: 'always' }, network: { allowAll: false } })

  // Null removes a setting, where leaving a key out would not mention it. Afterwards the Bot has
  // no overrides, and run_command is back at ask.
  permissions.set({ botId: bot.id, levels: { web: null }, network: null })
  permissions.set({ levels: { run_command: null } })
  expect(permissions.overrides({ botId: bot.id })).toEqual({})
  expect(permissions.settings().levels).toMatchObject({ web: 'always', run_command: 'ask' })
  // Removing the group takes its overrides along.
  store.groups.remove(groupId)
  expect(permissions.overrides({ groupId })).toEqual({})
})
