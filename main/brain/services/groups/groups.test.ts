import { afterEach, beforeEach, expect, test } from 'vitest'

import type { Group } from '#contract/groups/group.ts'

import { texts, type ChatRequest, type Reply } from '../../../../test/modelServer.ts'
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

/** Who a request is for, by the name in its system prompt. */
const nameIn = (request: ChatRequest): string => /You are (\w+),/.exec(texts(request)[0] ?? '')?.[1] ?? ''
/** What the latest tool call gave. */
const resultIn = ({ messages }: ChatRequest): string => texts({ model: '', messages: messages.filter(({ role }) => role === 'tool') }).at(-1) ?? ''
/** Lets each member say its own lines, one for each request. */
function script(lines: Record<string, (Reply | ((request: ChatRequest) => Reply))[]>): void {
  bot.server.answer = (request) => {
    const line = lines[nameIn(request)]?.shift() ?? ['Nothing to add']
    return typeof line === 'function' ? line(request) : line
  }
}
const send = (text: string, more = {}) => bot.brain.client.call('chat.send', { groupId: group.id, text, ...more })
const history = (topicId = group.conversationId) => bot.brain.client.call('chat.history', { groupId: group.id, topicId })
const said = async (topicId?: string) => (await history(topicId)).map(({ botId, content }) => [Object.entries(members).find(([, id]) => id === botId)?.[0] ?? 'person', content])

test('the coordinator gives work to members, one asks another, and the results come back to it', async () => {
  const { client } = bot.brain
  const tasks: unknown[] = []
  client.on('group.task', ({ task }) => tasks.push(`${task.title}: ${task.status}, ${task.activity?.state}`))
  script({
    Vesk: [
      [{ tool: 'assign_task', input: { member: 'Ada', title: 'Tide', instructions: 'When is high tide?' } }],
      ['Ada looks it up.'],
      (request) => [`The group found: ${/High tide is at \w+/.exec(texts(request).join('\n'))?.[0]}`],
    ],
    Ada: [
      [{ tool: 'ask_bot', input: { member: '@bob', question: 'Do you know the tide?' } }],
      (request) => [{ tool: 'finish_task', input: { summary: `High tide is at ${resultIn(request)}` } }],
      ['Done.'],
    ],
    Bob: [['noon']],
  })
  const ended = bot.brain.next('chat.done', ({ botId }) => botId === members.vesk && tasks.some((task) => String(task).includes('done')))
  await send('When is high tide?')
  await ended
  expect(await said()).toEqual([
    ['person', 'When is high tide?'], ['vesk', 'Ada looks it up.'], ['ada', 'High tide is at noon'], ['vesk', 'The group found: High tide is at noon'],
  ])
  const [task] = await client.call('groups.tasks', { groupId: group.id })
  expect(task).toMatchObject({ title: 'Tide', status: 'done', assigneeBotId: members.ada, source: { kind: 'coordinator', available: true } })
  expect(await said(task?.threadConversationId)).toEqual([['ada', 'Done.'], ['bob', 'noon']])
  expect(await client.call('groups.state', { groupId: group.id })).toMatchObject({ rounds: 1, handoffs: 2, limited: false })
})
