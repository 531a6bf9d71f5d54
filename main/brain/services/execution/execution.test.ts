/*
 * Runs a whole brain against a scripted model server and checks what its client calls, its events
 * and the requests to the model show. Every test starts with a new Bot and its first topic, sets
 * `server.answer` to play the model, and may swap that script halfway. Where a test waits for an
 * event, it asks `brain.next` for it before the call that brings it about, since an event that
 * came earlier could be missed. `restart` replaces the shared `brain`, so helpers read that
 * variable anew at each call.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import { DEFAULT_EXECUTION_LIMITS } from '#contract/execution/limits.ts'
import { openStore } from '#store/store.ts'

import { lastText, type ModelServer, texts } from '../../../../test/modelServer.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { startTestBrain, type TestBrain } from '../../testBrain.ts'

let bot: TestBot
let brain: TestBrain
let server: ModelServer
let scope: { botId: string; conversationId: string }
beforeEach(async () => {
  bot = await startTestBot()
  ;({ brain, server } = bot)
  // The first topic listed is the one that `scope` means in all tests; with no topic the id would
  // be empty.
  const [topic] = await brain.client.call('topics.list', { botId: bot.id })
  scope = { botId: bot.id, conversationId: topic?.id ?? '' }
})
// After a `restart` the running brain is no longer the one that came with `bot`, so it is stopped
// by itself, and before the Bot is disposed of.
afterEach(async () => {
  await brain.stop()
  await bot[Symbol.asyncDispose]()
})

const history = () => brain.client.call('chat.history', { botId: bot.id })
/**
 * The new brain opens the same data folder, so it knows only what was stored. `server` stays as it
 * is, and its list of requests goes on.
 */
const restart = async (): Promise<void> => {
  await brain.stop()
  brain = await startTestBrain(bot.dataDir)
}

/** What the model says to get the tools for tasks. */
const loadTasks = { tool: 'tool_discover', input: { groups: ['tasks'] } }

/**
 * Ids and titles count from 0: `steps('done', 'pending')` gives a done `step-0` and a pending
 * `step-1`.
 */
const steps = (...status: ('pending' | 'done')[]) => status.map((each, index) => ({ id: `step-${index}`, title: `Step ${index}`, status: each }))

test('a Bot is kept at its plan, the person ticks a step, and the Bot hears of it', async () => {
  const plan = (expectedVersion: number, items: ReturnType<typeof steps>) => ({ tool: 'todo_update', input: { expectedVersion, goal: 'Tidy up', items } })
  // One entry answers one request. The first plan expects version 0 and makes version 1, the
  // second expects 1 and makes 2. 'Later' and 'Now what?' would end the reply if open steps did
  // not make the brain ask again.
  const said = [plan(0, steps('pending', 'pending')), 'Later', plan(1, steps('done', 'pending')), 'Now what?', 'I am stuck']
  server.answer = () => [said.shift() ?? 'Yes']
  const reply = await bot.ask('Tidy up')
  // An empty list shows that all five requests were made within this one reply.
  expect(said).toEqual([])
  // One of two steps is still open. The stall counts from 1 while the titles count from 0, so
  // index 2 is 'Step 1'.
  expect(reply.usage).toMatchObject({ planAtEnd: { open: 1, total: 2 }, executionPause: { reason: 'no_progress', stall: { index: 2, title: 'Step 1' } } })
  const { version, source } = await brain.client.call('execution.todo.get', scope)
  expect([version, source]).toEqual([2, { runId: reply.runId, messageId: reply.id, toolCallId: expect.any(String) }])

  const update = { ...scope, goal: 'Tidy up', items: steps('done', 'done') }
  // The plan stands at version 2 by now, so a writer who saw version 1 is refused and changes
  // nothing.
  await expect(brain.client.call('execution.todo.set', { ...update, expectedVersion: 1 })).rejects.toThrow('execution_changed')
  expect(await brain.client.call('execution.todo.set', { ...update, expectedVersion: 2 })).toMatchObject({ version: 3 })
  await bot.ask('Go on')
  // The Bot itself last wrote version 2 and the person made version 3, so the difference puts the
  // changed plan into the next request.
  expect(texts(server.requests.at(-1)!).join('\n')).toContain('[x] step-1: Step 1')
})

test('a Bot hears that it only plans, and that it may act again', async () => {
  // Each change raises the settings' version, so the second expects 1. Execute mode is only spoken
  // of once that version is above 0, which is why planning comes first here.
  for (const [expectedVersion, mode, heard] of [[0, 'plan', 'change nothing'], [1, 'execute', 'not switched on']] as const) {
    await brain.client.call('execution.set', { ...scope, expectedVersion, mode })
    await bot.ask('Paint it')
    const message = server.requests.at(-1)?.messages.findLast(({ role }) => role === 'user')
    expect(JSON.stringify(message)).toContain(heard)
  }
})

test('a question waits for the person over a restart, and its answer lets the Bot go on', async () => {
  const options = ['red', 'blue'].map((id) => ({ id, label: `The ${id} one`, description: id }))
  // 'never' would be said if the model were asked again after its question. The single request
  // below proves that `ask_user` ends the run.
  server.answer = (request) => (request.messages.at(-1)?.role === 'tool' ? ['never'] : [{ tool: 'ask_user', input: { prompt: 'Which?', options, recommendedId: 'red' } }])
  const asked = await bot.ask('Paint it')
  expect(asked).toMatchObject({ status: 'done', tools: [{ tool: 'ask_user', status: 'done' }], usage: { executionPause: { reason: 'needs_user', question: { prompt: 'Which?' } } } })
  expect(server.requests).toHaveLength(1)

  await restart()
  // The model repeats the last text it was given, so the reply shows what the Bot was told of the
  // answer.
  server.answer = (request) => [lastText(request)]
  const done = brain.next('chat.done')
  await brain.client.call('execution.question.answer', { messageId: asked.id, reply: { optionId: 'blue' } })
  await done
  expect((await history()).slice(-3)).toMatchObject([
    { id: asked.id, usage: { executionPause: { answer: { text: 'The blue one', optionId: 'blue' } } } },
    { role: 'user', usage: { questionAnswerText: 'The blue one' } },
    { role: 'assistant', content: expect.stringContaining('The blue one') },
  ])
  // A dismissal passes the same check as an answer, so it cannot overwrite one.
  await expect(brain.client.call('execution.question.dismiss', { messageId: asked.id })).rejects.toThrow('question_already_answered')
})

test('work that a restart cut off goes on once when the person wants it, and a failed reply on another model', async () => {
  // Yields a first piece and then never ends, so the run is surely still at work when the brain
  // stops.
  server.answer = async function* () {
    yield 'Half'
    await new Promise(() => {})
  }
  const begun = brain.next('chat.delta')
  const { runId, conversationId } = await brain.client.call('chat.send', { botId: bot.id, text: 'Write' })
  // Waiting for the first delta makes sure that there is something half written to be kept.
  await begun
  await restart()
  expect((await history()).at(-1)).toMatchObject({ status: 'aborted', usage: { stopReason: 'interrupted' } })
  // The resumed run has to fail, so that there is something to retry further down.
  server.answer = () => ({ status: 401, message: 'No' })
  const failed = brain.next('chat.error')
  const cut = { botId: bot.id, conversationId: conversationId ?? '', runId }
  const resumed = await brain.client.call('runs.resume', cut)
  // Asking twice gives the same run, as the first one counts as the successor. That holds only
  // until it has failed, so the failure is awaited after this call.
  expect(await brain.client.call('runs.resume', cut)).toEqual(resumed)
  await failed
  expect(texts(server.requests.at(-1)!).slice(-3)).toEqual(['Write', 'Half', expect.stringContaining('closed while you worked')])

  const { defaultModel } = await brain.client.call('settings.get')
  const recovery = (run: string) => brain.client.call('chat.recovery', { ...cut, runId: run })
  // The only successor has failed and no longer counts, so the run that was cut off can be
  // continued again.
  expect(await recovery(runId)).toMatchObject({ run: { status: 'aborted' }, session: { state: 'available' }, continuation: 'ready' })
  server.answer = () => ['Whole']
  const done = brain.next('chat.done')
  await brain.client.call('runs.retry', {
    source: 'dm', botId: bot.id, conversationId: cut.conversationId, failedRunId: resumed.runId, model: { provider: defaultModel?.provider ?? '', id: 'better' },
  })
  await done
  expect(server.requests.at(-1)?.model).toBe('better')
  // The retry took up the resumed run, which therefore keeps its error but has a successor now.
  expect(await recovery(resumed.runId)).toMatchObject({ run: { status: 'error' }, continuation: 'already_requested' })
  expect((await history()).at(-1)).toMatchObject({ content: 'Whole', usage: { chatReplyTo: expect.any(String), runModel: { id: 'better' } } })
  // The last run ended well and nothing follows it, so the check of its stop reason refuses it.
  await expect(brain.client.call('runs.resume', { ...cut, runId: (await history()).at(-1)?.runId ?? '' })).rejects.toThrow('run_not_interrupted')
})

test('a Bot hands out two tasks: one is written to, the other stopped, and it is woken when they have ended', async () => {
  const spawn = (title: string) => ({ tool: 'task_spawn', input: { title, prompt: `Do ${title}` } })
  // Holds back the left task until it has been written to and the right one has been stopped.
  const written = Promise.withResolvers<void>()
  // Answers the topic and both tasks alike, telling them apart by the texts in each request. The
  // prompts are looked for first, as a task's request holds its own.
  server.answer = async function* (request) {
    // Fixed when an answer begins, so a message that arrives while `written` is awaited can only
    // be seen by a later request. That one then yields 'Left hurried'.
    const all = texts(request).join('\n')
    if (all.includes('Do left')) {
      yield 'Left '
      await written.promise
      yield all.includes('Hurry') ? 'hurried' : 'waits'
    } else if (all.includes('Do right')) {
      await new Promise(() => {})
    } else if (lastText(request) === 'Split it') {
      // The tools for tasks have to be loaded before one can be spawned; the result of loading
      // begins with 'You can now'.
      yield loadTasks
    } else if (lastText(request).startsWith('You can now')) {
      yield spawn('left')
      yield spawn('right')
    } else {
      yield all.includes('Result:') ? 'All in' : 'Started'
    }
  }
  const tasks = () => brain.client.call('execution.tasks.list', scope).then(({ items }) => Object.fromEntries(items.map((task) => [task.title, task])))
  await bot.ask('Split it')
  const { left, right } = await tasks()
  // Both tasks have the same root run and so spend one budget.
  expect([left, right]).toMatchObject([{ status: 'running', sourceToolCallId: expect.any(String) }, { status: 'running', rootRunId: left?.rootRunId }])

  const message = { ...scope, taskId: left?.id ?? '', requestId: crypto.randomUUID(), message: 'Hurry' }
  expect(await brain.client.call('execution.tasks.message', message)).toMatchObject({ delivery: 'queued' })
  // Changes of the left task come as the same event, hence the filter by id.
  const stopped = brain.next('execution.task.changed', ({ id, status }) => id === right?.id && status === 'aborted')
  await brain.client.call('execution.tasks.cancel', { ...scope, taskId: right?.id ?? '' })
  await stopped
  const woken = brain.next('chat.done', ({ conversationId }) => conversationId === scope.conversationId)
  // The right task has ended already, so letting the left one finish is what wakes the Bot.
  written.resolve()
  await woken
  expect((await tasks()).left).toMatchObject({ status: 'done', result: 'Left hurried' })
  expect((await history()).at(-1)).toMatchObject({ role: 'assistant', content: 'All in' })
  const { budget } = await brain.client.call('execution.tasks.get', { ...scope, taskId: left?.id ?? '' })
  // The three calls are one `tool_discover` and two `task_spawn`, all counted on the shared root
  // run.
  expect(budget).toMatchObject({ childTasks: 2, activeChildren: 0, maxDepth: 1, tools: 3 })
  expect((await brain.client.call('execution.tasks.history', { ...scope, taskId: left?.id ?? '' })).messages.map(({ content }) => content)).toContain('Do left')

  // The first look names no task and gets the list, the second gets one task's whole thread; after
  // that the model only says 'Seen'.
  const looks = [{}, { taskId: left?.id }]
  server.answer = () => {
    const input = looks.shift()
    return [input ? { tool: 'task_status', input } : 'Seen']
  }
  await bot.ask('How did they do?')
  const [list, one] = texts(server.requests.at(-1)!).slice(-2)
  expect(list).toContain('"right": stopped')
  expect(one).toMatch(/Request: Do left[^]*Request: Hurry[^]*Task: Left hurried/)
})

test('tasks that a restart cut off are interrupted, and each goes on with its own work', async () => {
  server.answer = async function* (request) {
    if (texts(request).includes('Do it')) await new Promise(() => {})
    if (lastText(request) === 'Split it') yield loadTasks
    else if (lastText(request).startsWith('You can now')) yield { tool: 'task_spawn', input: { title: 'part', prompt: 'Do it' } }
    else yield 'Started'
  }
  await bot.ask('Split it')
  const [{ id: taskId } = { id: '' }] = (await brain.client.call('execution.tasks.list', scope)).items
  // Sent while the task hangs, so it has to outlast the restart to be found in a later request.
  await brain.client.call('execution.tasks.message', { ...scope, taskId, requestId: crypto.randomUUID(), message: 'And the rest' })
  await restart()
  const [task] = (await brain.client.call('execution.tasks.list', scope)).items
  expect(task).toMatchObject({ status: 'interrupted', needsVerification: false })
  server.answer = () => ['Done']
  const ended = brain.next('execution.task.changed', ({ status }) => status === 'done')
  const woken = brain.next('chat.done', ({ conversationId }) => conversationId === scope.conversationId)
  const request = { source: 'subtask', ...scope, failedRunId: task?.runId ?? '', taskId: task?.id ?? '', expectedVersion: task?.version ?? 0 } as const
  await brain.client.call('runs.retry', request)
  // The first retry has changed the task, so the version in the same request is out of date.
  // Unlike `runs.resume`, a repeated call is refused here.
  await expect(brain.client.call('runs.retry', request)).rejects.toThrow('task_changed')
  expect(await ended).toMatchObject({ id: task?.id, result: 'Done' })
  expect(server.requests.flatMap(texts)).toContain('And the rest')
  // Waits for the topic's own reply too, so that it does not run on into the teardown.
  await woken
})

test('a topic\'s limits hold, and more money lets the work go on', async () => {
  const limits = { ...DEFAULT_EXECUTION_LIMITS, toolCalls: 1 }
  expect(await brain.client.call('execution.set', { ...scope, expectedVersion: 0, mode: 'execute', limits })).toMatchObject({ version: 1, limits })
  // The model never stops calling a tool, so only the limit can end the run.
  server.answer = () => [{ tool: 'todo_list', input: {} }]
  const reply = await bot.ask('Look')
  expect(reply).toMatchObject({ status: 'error', errorCode: 'budget_exhausted' })
  const budget = await brain.client.call('execution.budget.get', scope)
  // The first request leads to the one call allowed. The second asks for another, which finds 1 >=
  // 1 and is refused without being counted: two requests, one tool.
  expect(budget).toMatchObject({ rootRunId: reply.runId, tools: 1, requests: 2, observedTokens: 34, unknownCostRequests: 2, exhaustedReason: 'tool_calls' })
  const raise = { botId: bot.id, conversationId: scope.conversationId, runId: reply.runId ?? '', raiseBudget: true } as const
  // Only a budget used up by cost can be raised this way, and this one ended by its tool calls.
  await expect(brain.client.call('runs.resume', raise)).rejects.toThrow('budget_not_exhausted')
})

test('a plan is put away and comes back, and old runs go with their files', async () => {
  await bot.ask('Hello')
  const plan = { goal: 'Tidy up', items: steps('pending') }
  await brain.client.call('execution.todo.set', { ...scope, ...plan, expectedVersion: 0 })
  const change = { ...scope, kind: 'plan' } as const
  await expect(brain.client.call('execution.collection.change', { ...change, action: 'archive', expectedVersion: 0 })).rejects.toThrow('execution_collection_changed')
  await brain.client.call('execution.collection.change', { ...change, action: 'archive', expectedVersion: 1 })
  // Archiving leaves an empty plan at version 2, while the archived one keeps version 1.
  expect(await brain.client.call('execution.todo.get', scope)).toMatchObject({ goal: '', items: [], version: 2 })
  const [archived] = (await brain.client.call('execution.plans.archived', scope)).items
  expect(archived).toMatchObject({ ...plan, version: 1 })
  await brain.client.call('execution.collection.change', { ...change, action: 'restore', id: archived?.id, expectedVersion: 1 })
  expect(await brain.client.call('execution.todo.get', scope)).toMatchObject(plan)
  expect((await brain.client.call('execution.plans.archived', scope)).items).toEqual([])

  // Opens the same data a second time, beside the running brain, to make every run look long
  // finished.
  const store = openStore(bot.dataDir, (text) => text)
  store.database.run("UPDATE runs SET finished_at = '2026-01-01T00:00:00.000Z'")
  store.close()
  const estimate = await brain.client.call('runs.cleanupEstimate', { olderThanDays: 30 })
  expect(estimate).toMatchObject({ runs: 1, files: 1, incomplete: false })
  const removed = await brain.client.call('runs.cleanup', { olderThanDays: 30, confirmed: true })
  // The estimate was taken before anything was removed and has to match the bytes freed.
  expect(removed).toMatchObject({ runs: 1, sessionFiles: 1, freedBytes: estimate.bytes })
  expect(await readdir(join(bot.dataDir, 'vesk', 'sessions', scope.conversationId))).toEqual([])
  await bot.ask('And now?')
  // The session file is gone, yet the earlier message still reaches the model.
  expect(texts(server.requests.at(-1)!)).toContain('Hello')
})
