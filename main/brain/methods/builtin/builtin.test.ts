/*
 * Drives the builtin methods through the client of a running test brain, so that catalog,
 * planning, store and search take part together. The tests follow a role into a Bot, a selection
 * through plan and create, and a group template to its members and welcome message. A new data
 * folder and brain are set up before each test, so Bots and names made in one test are not there
 * in the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'

import { createDataFolder, startTestBrain, type TestBrain } from '../../testBrain.ts'

let folder: Awaited<ReturnType<typeof createDataFolder>>
let brain: TestBrain
// Vitest runs the returned function as cleanup after the test. The brain has to stop before its
// folder is disposed of, since it works on the files in there.
beforeEach(async () => {
  folder = await createDataFolder()
  brain = await startTestBrain(folder.path)
  return async () => {
    await brain.stop()
    await folder[Symbol.asyncDispose]()
  }
})
// A test whose own expectations hold still fails if the brain logged something on the way.
afterEach(() => expect(brain.log).toEqual([]))

test('a role speaks the language of the interface and gives its Bot a character, rules, rights and starters', async () => {
  const { client } = brain
  // The language has to be set before the catalog is read, because each catalog call looks it up
  // anew. The id of a role stays the same in any language, so it serves to find the translated
  // entry.
  await client.call('settings.set', { language: 'zh' })
  const { language, roles } = await client.call('builtin.catalog')
  const reviewer = roles.find(({ id }) => id === 'code-reviewer')!
  expect([language, reviewer.name]).toEqual(['zh', '代码审查'])

  const { bot } = await client.call('builtin.createBot', { roleId: reviewer.id, description: '只看安全问题' })
  expect(bot).toMatchObject({
    name: reviewer.defaultBotName, description: '只看安全问题', systemPrompt: `${reviewer.persona}\n\n只看安全问题`, norms: reviewer.norms,
    permissionOverrides: { write_file: 'never' }, role: { id: reviewer.id, version: 1 }, quickPrompts: reviewer.quickPrompts,
  })
  expect((await client.call('sidebar.list', {})).entries.map(({ conversationKey }) => conversationKey)).toContain(`dm:${bot.id}`)

  // The first Bot already has the default name. As no name is asked for here, a longer variation
  // is accepted: the pattern wants at least one more character after the taken name.
  const again = await client.call('builtin.createBot', { roleId: reviewer.id })
  expect(again.bot.name).toMatch(new RegExp(`^${bot.name}.+`))
  // A name that the caller gives is taken exactly, so a clash is an error here and not a reason to
  // vary it.
  await expect(client.call('builtin.createBot', { roleId: reviewer.id, name: bot.name })).rejects.toThrow('bot_name_taken')
  await expect(client.call('builtin.createBot', { roleId: 'astronaut' })).rejects.toThrow('unknown_role')
})

test('asked twice for the same Bots, it makes them once, and all or none of them', async () => {
  const { client } = brain
  const count = async () => (await client.call('bots.list')).length
  // The developer is named twice on purpose: duplicates fall away, so the three entries give two
  // new Bots.
  const selection = { roles: ['software-developer', 'code-reviewer', 'software-developer'], reuseExisting: true }
  expect(await client.call('builtin.plan', selection)).toMatchObject({ counts: { newBots: 2 } })
  const made = await client.call('builtin.create', { ...selection, source: 'profession' })
  expect(made).toMatchObject({ botIds: [expect.any(String), expect.any(String)], groupIds: [], reusedBotIds: [] })
  // The order of botIds follows the selection, so the first one is the developer, whose role turns
  // the automatic check on.
  expect(await client.call('autoCheck.get', { botId: made.botIds[0]! })).toMatchObject({ enabled: true })
  expect(await client.call('builtin.create', { ...selection, source: 'profession' })).toEqual({ botIds: [], groupIds: [], reusedBotIds: made.botIds })

  // Two new Bots are planned for two different reasons: the archived reviewer no longer counts as
  // existing, and the developer is listed under duplicate although it is still there.
  await client.call('bots.archive', { botId: made.botIds[1]! })
  const next = { ...selection, duplicate: ['software-developer'] }
  expect((await client.call('builtin.plan', next)).counts.newBots).toBe(2)
  const before = await count()
  // The unknown role comes second, yet nothing is made for the first, because planning looks up
  // every role before the first Bot is made.
  await expect(client.call('builtin.create', { roles: ['writer', 'astronaut'], source: 'profession' })).rejects.toThrow('unknown_role')
  const { roles } = await client.call('builtin.catalog')
  // Eleven different roles are past the limit, which is checked before anything is written.
  const tooMany = roles.slice(0, 11).map(({ id }) => id)
  await expect(client.call('builtin.create', { roles: tooMany, source: 'profession' })).rejects.toThrow('builtin_limit')
  expect(await count()).toBe(before)
})

test('a group comes with its members, takes those that are there, and is welcomed by whoever leads it', async () => {
  const { client } = brain
  // Reuse goes by the role of a Bot and not by its name, so Ada fills the place of the reviewer.
  const { bot } = await client.call('builtin.createBot', { roleId: 'code-reviewer', name: 'Ada' })
  const selection = { groups: ['software-team'], reuseExisting: true }
  expect(await client.call('builtin.plan', selection)).toMatchObject({
    groups: [{ templateId: 'software-team', coordinator: 'software-developer' }], counts: { groups: 1, newBots: 2 },
  })
  const { botIds, groupIds, reusedBotIds } = await client.call('builtin.create', { ...selection, source: 'template' })
  expect(reusedBotIds).toEqual([bot.id])
  const group = await client.call('groups.get', { groupId: groupIds[0]! })
  // Both sides are sorted because the group puts its leader first, while botIds holds just the new
  // Bots and leaves Ada to reusedBotIds.
  expect(group.members.map(({ botId }) => botId).toSorted()).toEqual([...botIds, bot.id].toSorted())
  // The welcome is stored as an ordinary message, so search finds it and shows who is its author.
  const { messages } = await client.call('search.query', { query: 'Tell me what to build' })
  expect(messages).toMatchObject([{ conversationId: group.conversationId, botId: group.coordinatorBotId }])
  const all = (await client.call('builtin.catalog')).groups.map(({ id }) => id)
  await expect(client.call('builtin.create', { groups: all, source: 'template' })).rejects.toThrow('builtin_limit')
})
