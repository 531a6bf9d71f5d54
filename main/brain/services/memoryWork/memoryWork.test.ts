/*
 * Runs extraction, tidying and sorting against a test Bot whose model server gives scripted
 * answers. Each test gets its own world from `start`, sets the answer before the step that asks
 * for it, and then checks through the client what a person would find. The scripted answers name
 * messages, entries and assistants by their place in a list, counted from 1.
 */
import { expect, test } from 'vitest'

import type { ModelServer } from '../../../../test/modelServer.ts'
import { type Brain, defineService } from '../../brain.ts'
import { startTestBot } from '../../testBot.ts'
import { extract } from './extraction.ts'

const person = { scope: 'user', ownerId: 'user' } as const

/** A Bot, with what works beside it at hand. */
async function start() {
  let inside: Brain | undefined
  // This service exists only to hand out the brain: its factory stores it in `inside` while the
  // Bot starts, so that tests can reach the store and call `extract` directly.
  const bot = await startTestBot({ services: { inside: defineService((brain: Brain) => ({ brain: (inside = brain) }), { isFirst: true }) } })
  if (!inside) throw new Error('No brain')
  const { client } = bot.brain
  const add = async (text: string) => (await client.call('memory.manage', { ...person, confirmed: true, change: { action: 'import', text, category: null } })).memory
  // Sorted, so that the expectations don't depend on the order in which memories are listed.
  const texts = async (state: 'active' | 'archived' = 'active') => (await client.call('memory.browse', { ...person, state })).items.map(({ text }) => text).sort()
  const answer = (reply: object): ModelServer['answer'] => () => [JSON.stringify(reply)]
  // Lets `await using` shut the Bot down at the end of a test, also when an expectation fails.
  return { bot, client, brain: inside, add, texts, answer, [Symbol.asyncDispose]: () => bot[Symbol.asyncDispose]() }
}

test('once a conversation is over, what the person said that lasts is remembered, each thing once', async () => {
  await using world = await start()
  const { bot, brain, client, texts, answer } = world
  bot.server.answer = () => ['Fine']
  const reply = await bot.ask('By the way, I am allergic to nuts')
  // A bound one second ahead makes the conversation count as rested at once, without the idle time
  // that `Extractions` waits for.
  const waiting = brain.store.memoryExtractions.next(new Date(Date.now() + 1000).toISOString())
  if (!waiting) throw new Error('Nothing waits')
  // The person wrote a single message, so the candidate that names message 7 has no source and
  // must be dropped.
  bot.server.answer = answer({ memories: [
    { text: 'Is allergic to nuts', about: 'person', category: 'about_you', message: 1, replaces: null },
    { text: 'Said by nobody', about: 'person', category: null, message: 7, replaces: null },
  ] })
  await extract(brain, waiting, brain.stopping)
  expect(await texts()).toEqual(['Is allergic to nuts'])
  const [memory] = await client.call('memory.list', { botId: bot.id })
  // The source is the message of the person, not the Bot's reply to it.
  expect(memory?.sourceMessageId).not.toBe(reply.id)
  expect((await client.call('memory.status', {})).maintenance?.dailyUsage?.tokens).toBeGreaterThan(0)

  // Nothing new was said, so no model is asked.
  const asked = bot.server.requests.length
  // The conversation waits again, but the coverage already reaches its last message, so `extract`
  // finds 0 characters told and returns before it asks.
  brain.store.memoryExtractions.wait(bot.id, waiting.conversationId)
  const again = brain.store.memoryExtractions.next(new Date(Date.now() + 1000).toISOString())
  if (again) await extract(brain, again, brain.stopping)
  expect(bot.server.requests).toHaveLength(asked)
})

test('tidying up merges and retires what Bots noted, only proposes to change what the person wrote, and is taken back whole', async () => {
  await using world = await start()
  const { bot, client, brain, add, texts, answer } = world
  const { memories } = brain.store
  // Without `confirmedAt` these three may be changed at once. The one added after them stays
  // confirmed, so a change to it can only be proposed.
  for (const text of ['Likes tea', 'Drinks tea', 'Lives in Rome']) {
    const memory = await add(text)
    if (memory) memories.replace({ ...memory, confirmedAt: null })
  }
  await add('Was born in May')
  // The model names entries by their place in this list, so the places are looked up here rather
  // than taken from the order of adding.
  const order = memories.list([person]).map(({ text }) => text)
  const at = (text: string): number => order.indexOf(text) + 1
  bot.server.answer = answer({
    merge: [{ entries: [at('Likes tea'), at('Drinks tea')], text: 'Likes to drink tea' }],
    retire: [at('Lives in Rome')],
    propose: [{ entry: at('Was born in May'), text: 'Has their birthday in May' }],
  })
  const run = await client.call('memory.dream.run', { ownerInitiated: true })
  // `merged` counts both entries of the merge, not the one that results.
  expect(run).toMatchObject({ status: 'done', merged: 2, retired: 1, proposed: 1, undoable: true })
  expect(await texts()).toEqual(['Likes to drink tea', 'Was born in May'])
  // The entry that was merged away isn't among the archived ones; only the retired one is.
  expect(await texts('archived')).toEqual(['Lives in Rome'])
  expect(await client.call('memory.summary', person)).toMatchObject({ needsOrganization: true })
  // One update and one removal for the merge, one retirement and one proposal.
  expect(await client.call('memory.dream.changes', { id: run.id })).toHaveLength(4)

  await client.call('memory.dream.undo', { id: run.id })
  expect(await texts()).toEqual(['Drinks tea', 'Likes tea', 'Lives in Rome', 'Was born in May'])
  // Undoing also takes back the proposal that was still open.
  expect(await client.call('inbox.counts')).toMatchObject({ memory: 0 })
  expect(await client.call('memory.dream.last')).toMatchObject({ undoable: false })
})

test('what concerns one Bot alone moves to it, and its copy goes only after the original is back', async () => {
  await using world = await start()
  const { bot, client, add, texts, answer } = world
  const { id: botId } = await client.call('bots.create', { description: 'Looks after roses', name: 'Rosalind' })
  await add('Water the roses in the evening')
  // The new Bot isn't the only one, so its number has to be looked up as well.
  const bots = (await client.call('bots.list')).map(({ id }) => id)
  bot.server.answer = answer({ moves: [{ entry: 1, assistant: bots.indexOf(botId) + 1 }] })
  const runId = crypto.randomUUID()
  expect(await client.call('memory.sortIntoPlace', { ownerInitiated: true, runId })).toMatchObject({ status: 'done', moves: 1, total: 1 })
  expect(await texts()).toEqual([])
  const there = { scope: 'bot', ownerId: botId } as const
  const { items: [copy], undoable: [arrival] } = await client.call('memory.browse', { ...there, state: 'active' })
  expect(copy?.text).toBe('Water the roses in the evening')
  const undo = (proposalId = '') => client.call('memory.resolve', { proposalId, accept: false })
  // Taking back the arrival first would leave the text nowhere, so it is refused until the removal
  // has been undone.
  await expect(undo(arrival?.id)).rejects.toThrow('memory_move_restore_required')
  const { undoable: [removal] } = await client.call('memory.browse', { ...person, state: 'active' })
  await undo(removal?.id)
  await undo(arrival?.id)
  expect(await texts()).toEqual(['Water the roses in the evening'])
  // The run is over by now, and cancelling it must still resolve.
  await client.call('memory.cancelSortIntoPlace', { runId })
})
