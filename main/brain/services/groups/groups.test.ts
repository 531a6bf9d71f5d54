import { afterEach, beforeEach, expect, test } from 'vitest'

import type { Group } from '#contract/groups/group.ts'

import { texts } from '../../../../test/modelServer.ts'
import { type Brain, defineService } from '../../brain.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { services as groupsOf } from './index.ts'

let bot: TestBot
let brain: Brain
let group: Group
let members: Record<'vesk' | 'ada' | 'bob', string>

beforeEach(async () => {
  bot = await startTestBot({ services: { access: defineService((owner) => (brain = owner), { isFirst: true }) } })
  const { client } = bot.brain
  const create = async (name: string): Promise<string> => (await client.call('bots.create', { name, description: `${name} reads` })).id
  members = { vesk: bot.id, ada: await create('Ada'), bob: await create('Bob') }
  group = await client.call('groups.create', { name: 'Sea', botIds: Object.values(members), announcement: 'Write plainly' })
})
afterEach(() => bot[Symbol.asyncDispose]())

test('a member works on something in the group\'s topic, knowing the group and what the others said', async () => {
  const { client } = bot.brain
  expect(group).toMatchObject({ coordinatorBotId: members.vesk, autoRoundLimit: 8, paused: false })
  const work = (botId: string, input: string) => groupsOf(brain).work({ groupId: group.id, botId, input }).ended
  expect(await work(members.ada, 'Look at the tide')).toMatchObject({ status: 'done', text: 'You said: Look at the tide' })
  await work(members.bob, 'And you?')
  const read = texts(bot.server.requests.at(-1)!).join('\n')
  expect(read).toContain('the group "Sea"')
  expect(read).toContain('Write plainly')
  expect(read).toContain('Ada: You said: Look at the tide')
  expect(await client.call('chat.history', { groupId: group.id })).toMatchObject([
    { botId: members.ada, content: 'You said: Look at the tide' }, { botId: members.bob, content: 'You said: And you?' },
  ])
})
