/*
 * Runs groups of Bots end to end against a scripted model server, and checks what the person would
 * see in the topic, the task threads and the inbox. Before each test a new Bot, two more members
 * and a group are created and put into the shared variables, which the helpers read when they are
 * called. A test usually scripts the replies of each member, starts waiting for an event, and only
 * then sends the message or makes the call that leads to it.
 */
import { cp } from 'node:fs/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'

import type { Group } from '#contract/groups/group.ts'

import { lastText, texts, type ChatRequest, type Reply } from '../../../../test/modelServer.ts'
import { type Brain, defineService } from '../../brain.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { createDataFolder, startTestBrain } from '../../testBrain.ts'
import { services as groupsOf } from './index.ts'

let bot: TestBot
let brain: Brain
let group: Group
/**
 * Short names for the ids of the Bots. said() looks them up in reverse, so expectations can name
 * members instead of ids.
 */
let members: Record<'vesk' | 'ada' | 'bob', string>

beforeEach(async () => {
  // The extra service does nothing but keep the Brain it is given, which the first test needs to
  // reach the group services directly.
  bot = await startTestBot({ services: { access: defineService((owner) => (brain = owner), { isFirst: true }) } })
  const { client } = bot.brain
  const create = async (name: string): Promise<string> => (await client.call('bots.create', { name, description: `${name} reads` })).id
  members = { vesk: bot.id, ada: await create('Ada'), bob: await create('Bob') }
  // No coordinator is named here. The first test expects it to be vesk, whose id comes first in
  // the list.
  group = await client.call('groups.create', { name: 'Sea', botIds: Object.values(members), announcement: 'Write plainly' })
})
afterEach(() => bot[Symbol.asyncDispose]())

// Starts the work through the service itself, with no message from the person. No script is set,
// so the model server answers with its echo, "You said: " and the input.
test('a member works on something in the group\'s topic, knowing the group and what the others said', async () => {
  const { client } = bot.brain
  expect(group).toMatchObject({ coordinatorBotId: members.vesk, autoRoundLimit: 8, paused: false })
  const work = (botId: string, input: string) => groupsOf(brain).work({ groupId: group.id, botId, input }).ended
  expect(await work(members.ada, 'Look at the tide')).toMatchObject({ status: 'done', text: 'You said: Look at the tide' })
  await work(members.bob, 'And you?')
  // The last request is Bob's. It must hold the group's name, its announcement, and Ada's reply
  // under her name.
  const read = texts(bot.server.requests.at(-1)!).join('\n')
  expect(read).toContain('the group "Sea"')
  expect(read).toContain('Write plainly')
  expect(read).toContain('Ada: You said: Look at the tide')
  // Just the two replies are in the topic, since the input of a member's work is not stored as a
  // message there.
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
  // Each request takes the first line left for the member named in its system prompt, so the order
  // of requests decides which line is said. Once the lines run out, the member says "Nothing to
  // add". A function is called with the request, so a reply can depend on what the model was sent.
  bot.server.answer = (request) => {
    const line = lines[nameIn(request)]?.shift() ?? ['Nothing to add']
    return typeof line === 'function' ? line(request) : line
  }
}
const send = (text: string, more = {}) => bot.brain.client.call('chat.send', { groupId: group.id, text, ...more })
/**
 * The default is evaluated at each call, so it is the topic of the current test's group.
 */
const history = (topicId = group.conversationId) => bot.brain.client.call('chat.history', { groupId: group.id, topicId })
/**
 * A message whose botId matches no member is shown as the person's.
 */
const said = async (topicId?: string) => (await history(topicId)).map(({ botId, content }) => [Object.entries(members).find(([, id]) => id === botId)?.[0] ?? 'person', content])

test('the coordinator gives work to members, one asks another, and the results come back to it', async () => {
  const { client } = bot.brain
  const tasks: unknown[] = []
  // Keeps each state of the tasks as text, so that the wait below can tell whether one was closed
  // yet.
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
  // Vesk's reply ends twice, first after handing out the task. Only an end that comes after a task
  // was reported done is the one to wait for.
  const ended = bot.brain.next('chat.done', ({ botId }) => botId === members.vesk && tasks.some((task) => String(task).includes('done')))
  await send('When is high tide?')
  await ended
  // The summary given to finish_task appears in the topic as Ada's message, and Vesk's last line
  // is built from what its request held of it.
  expect(await said()).toEqual([
    ['person', 'When is high tide?'], ['vesk', 'Ada looks it up.'], ['ada', 'High tide is at noon'], ['vesk', 'The group found: High tide is at noon'],
  ])
  const [task] = await client.call('groups.tasks', { groupId: group.id })
  expect(task).toMatchObject({ title: 'Tide', status: 'done', assigneeBotId: members.ada, source: { kind: 'coordinator', available: true } })
  // Ada's closing words and Bob's answer to her stay in the task's thread and don't reach the
  // topic.
  expect(await said(task?.threadConversationId)).toEqual([['ada', 'Done.'], ['bob', 'noon']])
  expect(await client.call('groups.state', { groupId: group.id })).toMatchObject({ rounds: 1, handoffs: 2, limited: false })
})

/**
 * The title serves as the instructions too, as these tests don't look at them.
 */
const assign = (member: string, title: string): Reply => [{ tool: 'assign_task', input: { member, title, instructions: title } }]
const question = {
  prompt: 'Which port?', recommendedId: 'a',
  options: [{ id: 'a', label: 'Kiel', description: 'North' }, { id: 'b', label: 'Nice', description: 'South' }],
}
/** The next reply of a member that ends. */
const done = (botId: string) => bot.brain.next('chat.done', (event) => event.botId === botId)

// Ada claims a file that she never writes. Her first finish_task is answered with what is missing,
// and the second, with the same input, closes the task all the same.
test('a member that forgot a file hears of it before its task is closed', async () => {
  const finish: Reply = [{ tool: 'finish_task', input: { summary: 'In tide.md' } }]
  script({
    Vesk: [[{ tool: 'assign_task', input: { member: 'Ada', title: 'Tide', instructions: 'Write it down', files: ['tide.md'], condition: 'It is short' } }], ['Wait'], ['Fine']],
    Ada: [finish, (request) => {
      // Checked while the request is being answered, as this is where the result of the first
      // attempt can be seen.
      expect(resultIn(request)).toContain('missing or empty: tide.md')
      return finish
    }, ['Sorry']],
  })
  await send('Write down the tide')
  await expect.poll(async () => (await said()).at(-1)).toEqual(['vesk', 'Fine'])
  // The task is done, yet its handoff stays unmet and names the missing file as the reason.
  expect(await bot.brain.client.call('groups.tasks', { groupId: group.id })).toMatchObject([{ status: 'done', handoff: { files: ['tide.md'], condition: 'It is short', state: 'unmet', items: [{ reason: 'missing_file' }] } }])
})

// The group allows write_file and Ada's own setting forbids it, so the stricter of the two must
// hold for her. Bob has no setting of his own and shows that the group's permission works.
test('what the person has forbidden a Bot it may not do in a group either', async () => {
  const { client } = bot.brain
  await client.call('permissions.set', { botId: members.ada, levels: { write_file: 'never' } })
  await client.call('permissions.set', { groupId: group.id, levels: { write_file: 'always' } })
  // Two replies: the call, then its result repeated as text, which makes it visible in the topic.
  // Each member gets its own copy of the list, because script() removes the lines it uses.
  const write = [[{ tool: 'write_file', input: { path: 'tide.md', content: 'Noon' } }], (request: ChatRequest) => [resultIn(request)]]
  script({ Ada: [...write], Bob: [...write] })
  for (const member of [members.ada, members.bob]) {
    const ended = done(member)
    // Naming the member makes it answer instead of the coordinator. The members go one after the
    // other, so the results have a fixed order.
    await send('Write it down', { mentions: [member] })
    await ended
  }
  const results = (await said()).filter(([name]) => name !== 'person')
  expect(results).toEqual([['ada', expect.stringContaining('nothing ran')], ['bob', expect.stringContaining('tide.md')]])
})

test('a member asks the person, who answers where they talk with the group', async () => {
  const { client } = bot.brain
  script({
    Vesk: [assign('Ada', 'Tide'), ['Ada is on it'], ['All done']],
    Ada: [[{ tool: 'ask_user', input: question }], (request) => [`Noon in ${/Kiel|Nice/.exec(lastText(request))?.[0]}`]],
  })
  // The question ends Ada's reply for now. It goes on in a new request once the person has
  // answered.
  const asked = done(members.ada)
  await send('When is high tide?')
  await asked
  const shown = async () => (await history()).find(({ botId }) => botId === members.ada)
  // She works in the task's thread, but the question has to turn up in the group's topic as well.
  // That may come a moment after her reply ended, so it is polled for.
  await expect.poll(shown).toBeDefined()
  const copy = await shown()
  expect(copy?.usage).toMatchObject({ executionPause: { question } })
  expect((await client.call('inbox.list', {})).map(({ kind }) => kind)).toEqual(['user_question'])
  // Takes only a reply of Vesk outside a thread, which is the one that follows Ada's result.
  const told = bot.brain.next('chat.done', ({ botId, threadId }) => botId === members.vesk && threadId === undefined)
  // The answer names the message in the topic, not the one in the thread. Option "a" is Kiel, and
  // Ada's next line picks that name out of her request.
  await client.call('execution.question.answer', { messageId: copy?.id ?? '', reply: { optionId: 'a' } })
  await told
  expect((await said()).slice(-2)).toEqual([['ada', 'Noon in Kiel'], ['vesk', 'All done']])
  // Answering also takes the question out of the inbox.
  expect(await client.call('inbox.list', {})).toEqual([])
})

test('the person closes a task whose coordinator has no model, and it hears of that once the group goes on', async () => {
  const { client } = bot.brain
  script({ Vesk: [assign('Ada', 'Tide'), ['Wait'], ['Heard']], Ada: [[{ tool: 'ask_user', input: question }]] })
  await send('When is high tide?')
  // Waits until Vesk's "Wait" and Ada's question are both complete, so that the model isn't taken
  // away in the middle of a reply.
  await expect.poll(async () => (await history()).map(({ botId, status }) => [botId, status])).toEqual([[null, 'done'], [members.vesk, 'done'], [members.ada, 'done']])
  const { defaultModel } = await client.call('settings.get')
  await client.call('settings.set', { defaultModel: null })
  // Both the default model and Vesk's own are removed, because either one would let it run.
  await client.call('bots.update', { botId: members.vesk, modelProvider: null, modelId: null })
  const [task] = await client.call('groups.tasks', { groupId: group.id })
  const closed = await client.call('groups.tasks.resolve', { groupId: group.id, taskId: task?.id ?? '', status: 'done', summary: 'Noon', confirmed: true })
  expect(closed).toMatchObject({ status: 'done', summary: 'Noon' })
  await client.call('settings.set', { defaultModel })
  // Pausing and resuming is what sets waiting work going again: Pauses.changed calls goOn when the
  // group is no longer paused. Vesk then hears of the closed task.
  await client.call('groups.update', { groupId: group.id, paused: true })
  await client.call('groups.update', { groupId: group.id, paused: false })
  await expect.poll(async () => (await said()).at(-1)).toEqual(['vesk', 'Heard'])
})

// Goes through both ways of stopping: first the person's pause during Ada's first reply, then the
// limit of one round after she has finished the first task.
test('what the Bots do by themselves stops with a pause and at the limit of rounds, and goes on when the person says so', async () => {
  const { client } = bot.brain
  const held = Promise.withResolvers<void>()
  script({
    Vesk: [assign('Ada', 'One'), ['Wait'], assign('Ada', 'Two'), ['Wait'], ['Finished']],
    Ada: [(async function* () { yield 'Hm'; await held.promise; yield '' })(), ['One is done'], ['Two is done']],
  })
  await client.call('groups.update', { groupId: group.id, autoRoundLimit: 1 })
  // The first piece of Ada's reply proves that she is running. The generator then waits for held,
  // so the pause is sure to meet her in the middle.
  const begun = bot.brain.next('chat.delta', ({ botId }) => botId === members.ada)
  await send('Count')
  await begun
  const stopped = done(members.ada)
  await client.call('groups.update', { groupId: group.id, paused: true })
  expect(await stopped).toMatchObject({ stopReason: 'aborted' })
  // Lets the generator on the model server end. The reply in the Brain was aborted before this.
  held.resolve()
  // A pause leaves the task open, so it can be taken up again after it.
  expect(await client.call('groups.tasks', { groupId: group.id })).toMatchObject([{ status: 'open', activity: { state: 'paused' } }])

  const limited = bot.brain.next('group.paused')
  await client.call('groups.update', { groupId: group.id, paused: false })
  // The reason is "limit" here, where a pause by the person gives "user".
  expect(await limited).toEqual({ groupId: group.id, reason: 'limit', rounds: 1, limit: 1 })
  const { roundLimitId = '' } = await client.call('groups.state', { groupId: group.id })
  // The stored limit is 1, so a call that expects 2 is based on an old state and is refused before
  // anything changes.
  await expect(client.call('groups.rounds.continue', { groupId: group.id, roundLimitId, expectedLimit: 2 })).rejects.toThrow('group_rounds_stale')
  const finished = done(members.vesk)
  // Now the expected limit matches. It is raised to 2 in the same call, which leaves room for the
  // round that the second task needs.
  await client.call('groups.rounds.continue', { groupId: group.id, roundLimitId, expectedLimit: 1, autoRoundLimit: 2 })
  await finished
  // Ada's aborted "Hm" is not in the topic, and both tasks came to their end in order.
  expect((await said()).map(([, text]) => text)).toEqual(['Count', 'Wait', 'One is done', 'Wait', 'Two is done', 'Finished'])
})

test('work that a crash cut off waits for the person after the next start, and then goes on', async () => {
  const held = Promise.withResolvers<void>()
  script({
    Vesk: [assign('Ada', 'Tide'), ['Wait'], ['Finished']],
    Ada: [(async function* () { yield 'Hm'; await held.promise })(), ['Noon']],
  })
  // Wait for Ada's first piece, so that the copy is taken while her run is unfinished.
  const begun = bot.brain.next('chat.delta', ({ botId }) => botId === members.ada)
  await send('When is high tide?')
  await begun
  // What lies on the disk at this moment is all that a crash would leave.
  await using left = await createDataFolder()
  await cp(bot.dataDir, left.path, { recursive: true })
  // A second Brain starts on the copy while the first still runs on the original folder. It finds
  // Ada's run cut off, as after a crash.
  const again = await startTestBrain(left.path)
  try {
    // Nobody paused the group. The start did so because it found work that was interrupted.
    await expect.poll(() => again.client.call('groups.get', { groupId: group.id })).toMatchObject({ paused: true })
    const finished = again.next('chat.done', ({ botId, threadId }) => botId === members.vesk && threadId === undefined)
    await again.client.call('groups.update', { groupId: group.id, paused: false })
    await finished
    const texts = (await again.client.call('chat.history', { groupId: group.id })).map(({ content }) => content)
    // Ada's first line was used up before the copy was made, so her work begins again with "Noon"
    // and nothing is said twice.
    expect(texts).toEqual(['When is high tide?', 'Wait', 'Noon', 'Finished'])
  } finally {
    // Releases the reply that the first Brain is still waiting for, also when an expectation above
    // fails.
    held.resolve()
    await again.stop()
  }
})

test('whoever is named answers, a running member takes an addition, and a task\'s thread reaches its member', async () => {
  const { client } = bot.brain
  const held = Promise.withResolvers<void>()
  script({
    Vesk: [
      (async function* () { yield 'Well'; await held.promise })(),
      (request) => [`And ${lastText(request)}`],
      assign('Ada', 'Tide'), ['Wait'], ['Fine'],
    ],
    Ada: [['Ada here'], ['Noon'], (request) => [`${lastText(request)} it is`]],
    Bob: [['Bob here']],
  })
  const both = Promise.all([done(members.ada), done(members.bob)])
  const sent = await send('Who is there?', { mentions: [members.bob, members.ada] })
  // The runs follow the order of the mentions, Bob before Ada, and not the order in the group.
  expect(sent.runs?.map(({ botId }) => botId)).toEqual([members.bob, members.ada])
  await both
  // Both members work at the same time, so either may be first. Comparing sets leaves the order
  // open.
  expect(new Set((await said()).map(([, text]) => text))).toEqual(new Set(['Who is there?', 'Ada here', 'Bob here']))

  const begun = bot.brain.next('chat.delta')
  const { runId } = await send('Go')
  await begun
  const addition = { groupId: group.id, conversationId: group.conversationId, runId, mode: 'followUp' as const, text: 'stop', requestId: crypto.randomUUID() }
  // The run belongs to Vesk, so an addition addressed to Ada is refused.
  await expect(client.call('groups.append', { ...addition, botId: members.ada })).rejects.toThrow('append_target_required')
  expect(await client.call('groups.append', { ...addition, botId: members.vesk })).toMatchObject({ id: addition.requestId, runId })
  const answered = done(members.vesk)
  // Released only now, so that the addition arrives while Vesk's reply is still open and is taken
  // up by the same run.
  held.resolve()
  await answered
  expect((await said()).at(-1)).toEqual(['vesk', 'And stop'])

  await send('When is high tide?')
  await expect.poll(async () => (await said()).at(-1)).toEqual(['vesk', 'Fine'])
  const [task] = await client.call('groups.tasks', { groupId: group.id })
  // The person writes into the thread of a task that is already closed, and the member who had it
  // answers there.
  const threadId = task?.threadConversationId ?? ''
  const thread = done(members.ada)
  expect(await client.call('chat.send', { groupId: group.id, threadId, topicId: threadId, text: 'Midnight' })).toMatchObject({ threadId, groupId: group.id })
  await thread
  expect((await said(threadId)).at(-1)).toEqual(['ada', 'Midnight it is'])
})

// Ada's first request fails with status 400 while Bob's task succeeds, so one task stays open and
// the other is closed.
test('the coordinator hears of a failure, the person lets the member try again, and closes what they don\'t need', async () => {
  const { client } = bot.brain
  script({
    Vesk: [assign('Ada', 'Tide'), assign('Bob', 'Wind'), ['Wait'], ['Ada has failed'], ['Now it is there']],
    Ada: [{ status: 400, message: 'No' }, ['Noon']],
    Bob: [['Calm']],
  })
  // Polls for the latest text in the topic, since the coordinator reacts to results in its own
  // time.
  const heard = () => expect.poll(async () => (await said()).at(-1)?.[1])
  await send('When is high tide?')
  await heard().toBe('Ada has failed')
  const tasks = await client.call('groups.tasks', { groupId: group.id, section: 'open' })
  expect(tasks).toMatchObject([{ title: 'Tide', activity: { state: 'error' } }])
  const { id: taskId = '', threadConversationId: conversationId = '', activity } = tasks[0] ?? {}
  // The retry has to name the failed run, which the task's activity carries.
  const failed = { botId: members.ada, conversationId, failedRunId: activity?.failure?.runId ?? '' }
  await client.call('runs.retry', { source: 'group', groupId: group.id, taskId, ...failed })
  await heard().toBe('Now it is there')

  const resolved = { groupId: group.id, taskId, status: 'cancelled', summary: 'No', confirmed: true } as const
  // The retry has already closed the task, so the attempt to cancel it changes nothing and gives
  // back the result it has.
  expect(await client.call('groups.tasks.resolve', resolved)).toMatchObject({ status: 'done', summary: 'Noon' })
  // The two closed tasks are Tide and Wind.
  expect(await client.call('groups.tasks.summary', { groupId: group.id })).toMatchObject({ openCount: 0, closedCount: 2 })
  expect(await client.call('groups.tasks.execution', { groupId: group.id, taskId })).toMatchObject({ items: [], resultMessageId: expect.any(String) })
  expect((await client.call('groups.tasks.history', { groupId: group.id, taskId })).messages.at(-1)?.content).toBe('Noon')
  expect(await client.call('groups.execution.tasks', { groupId: group.id })).toEqual({ items: [], nextBefore: null })
})
