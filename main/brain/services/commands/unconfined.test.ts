/*
 * Runs a command with confinement turned off, aborts its run, and then checks the process list and
 * the log for what must not be there.
 */
import { execFileSync } from 'node:child_process'
import { randomInt } from 'node:crypto'

import { expect, onTestFinished, test, vi } from 'vitest'

import { startTestBot } from '../../testBot.ts'
import { allowCommands, callTool } from '../../testCommands.ts'

test('a command without a sandbox sees no provider\'s key, and nothing that it started outlives it', async () => {
  await using bot = await startTestBot({ services: { permissions: allowCommands({ isConfined: false }) } })
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('OPENAI_API_KEY', 'secret-of-environment')
  const { client } = bot.brain
  // Nobody else on this computer sleeps for just as long.
  const pause = `sleep 95.${randomInt(1e9, 1e10)}`
  // Listens before the command starts, so that its first output can't be missed, and gives the
  // run's id for the abort.
  const begun = new Promise<string>((resolve) => client.on('chat.tool', ({ runId, output }) => output?.includes('begun') && resolve(runId)))
  // The loop gets a session of its own and ignores TERM, so neither a signal to the command's
  // process group nor a mild one ends it. `env` prints what the command can see.
  void callTool(bot, 'run_command', { command: `env; (setsid sh -c "trap '' TERM; while :; do ${pause}; done" &); sleep 0.2; echo begun; ${pause}` })
  await client.call('chat.abort', { runId: await begun })
  const isRunning = (): boolean => execFileSync('ps', ['-axo', 'args']).toString().includes(pause)
  await expect.poll(isRunning, { interval: 200, timeout: 20_000 }).toBe(false)
  const [call] = (await client.call('chat.history', { botId: bot.id })).flatMap(({ tools = [] }) => tools)
  const { text } = await client.call('runs.readLog', { runId: await begun, toolCallId: call?.toolCallId })
  // Shows that the log was really read; with an empty text the next check would pass for nothing.
  expect(text).toContain('begun')
  expect(text).not.toContain('secret-of')
})
