/*
 * Runs real shell commands through a test Bot and checks what its client sees of them: events,
 * pages, history and notices of their end. The cases share one pattern: subscribe with `changed`
 * or `client.on`, start the command by `callTool`, then await the event, because an event that
 * fires before anyone listens is lost. Commands that must not end by themselves loop, serve or
 * sleep far longer than a case takes. The last case needs no sandbox: it writes records into the
 * store by hand and starts a brain on them.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'

import type { Events } from '#contract/events.ts'
import type { Payload } from '#contract/rpc/tables.ts'
import { availability } from '#platform/sandbox/sandbox.ts'
import { openStore } from '#store/store.ts'

import { startTestBot, type TestBot } from '../../testBot.ts'
import { createDataFolder, startTestBrain } from '../../testBrain.ts'
import { allowCommands, callTool } from '../../testCommands.ts'

/**
 * Awaited at the top level because `describe.runIf` needs the answer while the tests are being
 * collected.
 */
const { available } = await availability()

type Changed = Payload<Events, 'backgroundCommands.changed'>

/**
 * Resolves with the first event that fits and unsubscribes before that, so later events of the
 * same command change nothing. Call it before the command starts.
 */
const changed = (bot: TestBot, isAwaited: (command: Changed) => boolean): Promise<Changed> =>
  new Promise((resolve) => {
    const stop = bot.brain.client.on('backgroundCommands.changed', (command) => {
      if (!isAwaited(command)) return
      stop()
      resolve(command)
    })
  })

/**
 * Port 0 lets the system choose a free port, so cases can run side by side and have to learn the
 * number from the event. Without the flush, Python would hold back the first line, as its output
 * is no terminal.
 */
const SERVER = `python3 -c "
import http.server
print('up', flush=True)
http.server.test(http.server.SimpleHTTPRequestHandler, port=0, bind='127.0.0.1')"`

describe.runIf(available)('a command in the background', () => {
  it('is a server that the person reaches, reads and stops', async () => {
    await using bot = await startTestBot({ services: { permissions: allowCommands() } })
    const serving = changed(bot, ({ ports }) => ports.length > 0)
    const text = await callTool(bot, 'background_command', { command: SERVER })
    expect(text).toContain('[It runs in the background as ')
    const { id, ports: [port] } = await serving
    expect((await fetch(`http://127.0.0.1:${port}/`)).status).toBe(200)
    const { client } = bot.brain
    expect(await client.call('backgroundCommands.page', { state: 'running' })).toMatchObject([{ id, ports: [port], place: { kind: 'topic' }, continuation: 'automatic' }])
    // Polled, since the server's line about the request reaches the output some time after the
    // response has arrived.
    await expect.poll(async () => (await client.call('backgroundCommands.output', { botId: bot.id, id })).text).toMatch(/GET \/ HTTP/)
    expect(await client.call('backgroundCommands.stop', { botId: bot.id, id })).toMatchObject({ status: 'stopped', stopReason: 'user', ports: [], continuation: 'none' })
    // No polling here: the answer to the stop comes only after the end, so the port has to be
    // closed already.
    await expect(fetch(`http://127.0.0.1:${port}/`)).rejects.toThrow()
  })

  it('can be reached by its Bot\'s other commands, without a question', async () => {
    await using bot = await startTestBot()
    await bot.brain.client.call('permissions.set', { levels: { run_command: 'always' } })
    // Allows the server alone and denies whatever else is asked. The first curl can therefore only
    // succeed if nobody was asked about it.
    bot.brain.client.on('approval.requested', ({ id, command }) => {
      void bot.brain.client.call('approvals.resolve', { id, decision: command === SERVER ? 'allow' : 'deny', remember: false })
    })
    const serving = changed(bot, ({ ports }) => ports.length > 0)
    await callTool(bot, 'background_command', { command: SERVER })
    const { ports: [port] } = await serving
    expect(await callTool(bot, 'run_command', { command: `curl -sS http://localhost:${port}/` })).toContain('Directory listing')
    // The neighbouring port belongs to no command of the Bot, so this one does raise a question,
    // and the denial shows in the answer.
    expect(await callTool(bot, 'run_command', { command: `curl -sS http://localhost:${Number(port) + 1}/` })).toContain('did not allow')
  })

  it('tells its Bot of its end, which goes on with that', async () => {
    await using bot = await startTestBot({ services: { permissions: allowCommands() } })
    const { client } = bot.brain
    // Waits for a file that the test writes, so the end cannot come before somebody listens for
    // `chat.done`.
    const started = await callTool(bot, 'background_command', { command: 'until [ -e go ]; do sleep 0.05; done; echo finished; exit 4' })
    const [, id = ''] = /background as ([\w-]+)/.exec(started) ?? []
    const answered = new Promise((resolve) => client.on('chat.done', resolve))
    await writeFile(join(bot.dataDir, 'bots', bot.id, 'home', 'go'), '')
    await answered
    // The last two messages are the notice of the end and the reply to it, and both must belong to
    // one run.
    const [event, reply] = (await client.call('chat.history', { botId: bot.id })).slice(-2)
    expect(event).toMatchObject({ role: 'user', content: expect.stringMatching(/ended with exit code 4\..*\nfinished$/s), usage: { trigger: 'background_finished', backgroundCommandIds: [id] } })
    expect(reply).toMatchObject({ role: 'assistant', content: 'Done', runId: event?.runId })
    expect(await client.call('backgroundCommands.list', { botId: bot.id })).toMatchObject([{ id, status: 'exited', exitCode: 4, continuation: 'resumed', continuationRunId: reply?.runId }])
  })

  it('ends when its time is up, whatever it does against that', async () => {
    await using bot = await startTestBot({ services: { permissions: allowCommands() } })
    const stopped = changed(bot, ({ status }) => status === 'stopped')
    // Keeps the real function before the spy replaces it; calling `Date.now` inside the mock would
    // call the mock again without end.
    const { now } = Date
    // Commands begin by the real clock.
    const later = vi.spyOn(Date, 'now').mockImplementation(() => now() + 121 * 60_000)
    // Both loops ignore TERM, and `setsid` takes the second out of the first one's session and
    // process group, so neither a polite signal nor one to the group is enough to end them.
    await callTool(bot, 'background_command', { command: "trap '' TERM; setsid sh -c \"trap '' TERM; while :; do date > alive; sleep 0.05; done\" & while :; do sleep 0.05; done" })
    expect(await stopped).toMatchObject({ stopReason: 'time_limit', ports: [] })
    later.mockRestore()
    const alive = join(bot.dataDir, 'bots', bot.id, 'home', 'alive')
    // A survivor writes the file again every 0.05 seconds, about six times during the 0.3 seconds
    // that follow, so its absence proves that the loop is gone.
    await rm(alive, { force: true })
    // Somebody who went on would have written it several times by now.
    await callTool(bot, 'run_command', { command: 'sleep 0.3' })
    await expect(readFile(alive)).rejects.toThrow('ENOENT')
  })

  it('goes on when its Bot ends the turn with a question', async () => {
    await using bot = await startTestBot({ services: { permissions: allowCommands() } })
    const options = ['red', 'blue'].map((id) => ({ id, label: id, description: id }))
    const calls = [
      { tool: 'background_command', input: { command: 'sleep 97.5' } },
      { tool: 'ask_user', input: { prompt: 'Which?', options, recommendedId: 'red' } },
    ]
    // Each request to the model takes the next call from the queue: first the command, then the
    // question, and plain text once the queue is empty.
    bot.server.answer = () => [calls.shift() ?? 'Done']
    await bot.ask('Do it')
    // Whatever stops with the turn has stopped when the next command has run.
    await callTool(bot, 'run_command', { command: 'sleep 0.3' })
    expect(await bot.brain.client.call('backgroundCommands.page', { state: 'running' })).toHaveLength(1)
  })

  it('takes input, and is known to the run in which it ends', async () => {
    await using bot = await startTestBot({ services: { permissions: allowCommands() } })
    const started = await callTool(bot, 'background_command', { command: 'read line; echo "got $line"' })
    const [, id = ''] = /background as ([\w-]+)/.exec(started) ?? []
    const resumed = changed(bot, ({ continuation }) => continuation === 'resumed')
    // The input ends with a line break because `read` waits for one. The command then ends within
    // the 20 that the call waits, so its exit code is in the same answer.
    expect(await callTool(bot, 'write_stdin', { id, text: 'this\n', wait: 20 })).toMatch(/^got this\n\[Exit code 0/)
    expect((await resumed).continuationRunId).toBe((await bot.brain.client.call('chat.history', { botId: bot.id })).at(-1)?.runId)
  })

  it('is what becomes of one that the person no longer waits for', async () => {
    await using bot = await startTestBot({ services: { permissions: allowCommands() } })
    const { client } = bot.brain
    // Promotes only once output has arrived, which guarantees that `begun` was printed before the
    // call gives its answer.
    client.on('chat.tool', ({ runId, toolCallId, output }) => {
      if (output) void client.call('foregroundCommands.promote', { botId: bot.id, runId, toolCallId })
    })
    expect(await callTool(bot, 'run_command', { command: 'echo begun; sleep 97.25' })).toMatch(/^The person moved.*\nbegun\n\[It runs in the background/s)
    expect(await client.call('backgroundCommands.page', { state: 'running' })).toMatchObject([{ promoted: true }])
  })
})

it('is ended at the next start when the program was killed, unless its id is a stranger\'s by now', async () => {
  await using folder = await createDataFolder()
  // A first start and stop leaves a data folder with a main Bot in it, to which the records below
  // can belong.
  await (await startTestBrain(folder.path)).stop()
  const store = openStore(folder.path, (text) => text)
  const { id: botId } = store.bots.getMain() ?? {}
  // Starts a real process and stores it as a running command, as a killed program would leave it.
  // The recorded start can lie before the real one.
  const leave = (recordedMinutesAgo: number): ChildProcess => {
    const child = spawn('sleep', ['96.25'])
    const id = randomUUID()
    const started = new Date(Date.now() - recordedMinutesAgo * 60_000).toISOString()
    store.backgroundCommands.insert({ id, botId: botId ?? '', conversationId: null, groupId: null, runId: randomUUID(), toolCallId: 'call', command: 'sleep', logPath: '', startedAt: started })
    store.backgroundCommands.setProcesses(id, { group: 0, processes: [{ pid: child.pid ?? 0, started }] })
    return child
  }
  // The first record agrees with its process. The second claims a start ten minutes before its
  // process began, as when the system has given an old id to somebody else.
  const [left, stranger] = [leave(0), leave(10)]
  store.close()
  // Listens before the brain starts, since the process may be gone before that start has finished.
  const ended = once(left, 'exit')
  const brain = await startTestBrain(folder.path)
  await ended
  // Both records count as ended, although only one process was.
  await expect.poll(() => brain.client.call('backgroundCommands.page', { state: 'ended' })).toHaveLength(2)
  // Node keeps both values null for as long as a child runs.
  expect(stranger.exitCode ?? stranger.signalCode).toBe(null)
  expect(await brain.client.call('runtime.commands.recheck')).toEqual({ paused: null })
  stranger.kill()
  await brain.stop()
})
