/*
 * Plays the model with scripted replies and then looks at the notices, audit entries and stored
 * commands that automatic checks leave. Each test gets a fresh bot with checks switched on and one
 * round of mending allowed. The helper say queues the replies and collects what the model was
 * sent, while checksIn reads the outcome back through the client.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'

import type { ChatNotice } from '#contract/notices/notice.ts'
import { openStore } from '#store/store.ts'

import { lastText } from '../../../../test/modelServer.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { startTestBrain } from '../../testBrain.ts'
import { allowCommands } from '../../testCommands.ts'

let bot: TestBot
let scope: { botId: string; conversationId: string }
beforeEach(async () => {
  bot = await startTestBot({ services: { zAllowed: allowCommands({ isConfined: false }) } })
  const [topic] = await bot.brain.client.call('topics.list', { botId: bot.id })
  scope = { botId: bot.id, conversationId: topic?.id ?? '' }
  // With one round, a first failure goes back to the Bot, and a second one in the same run ends
  // the matter.
  await bot.brain.client.call('autoCheck.set', { botId: bot.id, enabled: true, rounds: 1 })
})
afterEach(() => bot[Symbol.asyncDispose]())

const run = (command: string) => ({ tool: 'run_command', input: { command } })

/** Lets the model say these one after another, and gives what it was told last before each. */
function say(...replies: (string | ReturnType<typeof run>)[]): string[] {
  const heard: string[] = []
  // Every request takes the next reply from the queue. An unexpected extra request gets a plain
  // answer, so the run still ends and the assertions can fail clearly.
  bot.server.answer = (request) => {
    heard.push(lastText(request))
    return [replies.shift() ?? 'Nothing more']
  }
  return heard
}

/**
 * The order is reversed so that the assertions can list the checks from the oldest to the newest.
 */
const checksIn = async (): Promise<Partial<ChatNotice>[]> =>
  (await bot.brain.client.call('chat.notices', { conversationId: scope.conversationId })).filter(({ kind }) => kind === 'auto_check').reverse()

test('what a Bot changed is checked, and what fails goes back to it as often as it may', async () => {
  const commands = ['test -f a.js', 'echo missing b; test -f b.js']
  await bot.brain.client.call('autoCheck.folder.set', { ...scope, commands })

  // The first two replies end in a check that fails on its second command, since b.js isn't there.
  // The other two answer that failure, and the next check passes.
  const heard = say(run('echo 1 > a.js'), 'Done', run('echo 1 > b.js'), 'Mended')
  expect(await bot.ask('Write')).toMatchObject({ status: 'done' })
  // Two requests belong to the first attempt, so the third, at index 2, is the one that carries
  // the failure and the output of the command.
  expect(heard[2]).toMatch(/failed with exit code 1: echo missing b.*\nmissing b\n/)
  expect(await checksIn()).toMatchObject([
    { status: 'failed', commands, failedIndex: 1, exitCode: 1, round: 0, maxRounds: 1, followUp: true, tail: 'missing b' },
    { status: 'passed', round: 1 },
  ])

  // The Bot gives up, and the person takes over.
  say(run('rm a.js'), 'Done', 'I can’t')
  await bot.ask('Remove')
  // The first two notices belong to the run before. Here the Bot changes nothing after the
  // failure, yet the second round checks again, fails and reaches the limit.
  expect((await checksIn()).slice(2)).toMatchObject([{ status: 'failed', followUp: true }, { status: 'failed', round: 1, limitReached: true }])

  // Neither an answer nor a text about the code is checked.
  say('Hello')
  await bot.ask('Hello')
  say(run('echo text > notes.md'), 'Written')
  await bot.ask('Note it')
  // The greeting made no tool call, and notes.md counts as prose, so the four earlier notices are
  // still all there are.
  expect(await checksIn()).toHaveLength(4)
})

test('a check that the Bot has just run itself isn’t run again, and a missing program isn’t its fault', async () => {
  const { client } = bot.brain
  const commands = ['test -f a.js', 'no-such-program']
  await client.call('autoCheck.folder.set', { ...scope, commands })
  // The Bot's own test -f a.js comes after its last change and succeeds, so the check takes that
  // result for index 0 and runs only the second command.
  say(run('echo 1 > a.js'), run('test -f a.js'), 'Done')
  await bot.ask('Write')
  expect(await checksIn()).toMatchObject([{ status: 'failed', failureKind: 'environment', failedIndex: 1, reusedChecks: [{ index: 0 }] }])
  // Mending files can't bring a missing program, so the Bot isn't asked to go on.
  expect((await checksIn())[0]).not.toHaveProperty('followUp')
  // A reused check leaves no entry of its own: the list holds just the command that the check
  // itself ran.
  expect(await client.call('audit.list', { botId: bot.id, kind: 'autocheck.finished' })).toMatchObject([{ detail: { command: 'no-such-program', round: 0, reasonCode: 'failed' } }])
})

test('a Bot proposes what checks a folder, and the person decides once', async () => {
  const { client } = bot.brain
  const folder = () => client.call('autoCheck.folder.get', scope)
  expect(await folder()).toMatchObject({ folder: { home: true }, commands: null })
  const propose = { tool: 'check_command_propose', input: { commands: ['npm test'], note: 'The project has it' } }
  let tools: readonly string[] = []
  const replies: (string | typeof propose)[] = [propose]
  bot.server.answer = (request) => {
    // Overwritten with each request, so after the run it holds the tools that were offered last.
    tools = (request.tools ?? []).map((tool) => tool.function.name)
    return [replies.shift() ?? 'Done']
  }
  await bot.ask('Look around')
  expect(tools).toContain('check_command_propose')
  const [notice] = await client.call('chat.notices', { conversationId: scope.conversationId })
  expect(notice).toMatchObject({ kind: 'auto_check_proposal', status: 'pending', folderName: '', note: 'The project has it' })
  // The person may accept with other commands than the Bot proposed, and theirs are the ones
  // stored. The same answer given twice is refused, since the first closed the proposal.
  const answer = { noticeId: notice!.id, accept: true, commands: ['npm run check'] }
  expect(await client.call('autoCheck.proposal.resolve', answer)).toEqual({ ok: true })
  await expect(client.call('autoCheck.proposal.resolve', answer)).rejects.toThrow('autocheck_proposal_closed')
  expect(await folder()).toMatchObject({ commands: ['npm run check'] })
})

test('a check that a crash cut off ends with the next start', async () => {
  // The brain is stopped first, and a notice that still says running is then put straight into its
  // store, as a crash would leave it. A new brain on the same folder has to settle it.
  await bot.brain.stop()
  const store = openStore(bot.dataDir, (text) => text)
  const notice = { ...scope, id: crypto.randomUUID(), runId: crypto.randomUUID(), createdAt: new Date().toISOString(), commands: ['x'], round: 0, maxRounds: 0 }
  store.notices.save({ ...notice, kind: 'auto_check', status: 'running' })
  store.close()
  const brain = await startTestBrain(bot.dataDir)
  expect(await brain.client.call('chat.notices', { conversationId: scope.conversationId })).toMatchObject([{ id: notice.id, status: 'stopped' }])
  // The hook after each test disposes of the bot only, so this second brain is stopped here.
  await brain.stop()
})
