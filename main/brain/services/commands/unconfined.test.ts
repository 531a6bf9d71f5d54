import { execFileSync } from 'node:child_process'
import { expect, onTestFinished, test, vi } from 'vitest'

import { startTestBot } from '../../testBot.ts'
import { allowCommands, callTool } from '../../testCommands.ts'

test('a command without a sandbox sees no provider\'s key, and nothing that it started outlives it', async () => {
  await using bot = await startTestBot({ services: { permissions: allowCommands({ isConfined: false }) } })
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('OPENAI_API_KEY', 'secret-of-environment')
  const { client } = bot.brain
  const begun = new Promise<string>((resolve) => client.on('chat.tool', ({ runId, output }) => output?.includes('begun') && resolve(runId)))
  void callTool(bot, 'run_command', { command: `env; (setsid sh -c "trap '' TERM; while :; do sleep 95.125; done" &); sleep 0.2; echo begun; sleep 95.125` })
  await client.call('chat.abort', { runId: await begun })
  const isRunning = (): boolean => execFileSync('ps', ['-axo', 'args']).toString().includes('sleep 95.125')
  await expect.poll(isRunning, { interval: 200, timeout: 20_000 }).toBe(false)
  const [call] = (await client.call('chat.history', { botId: bot.id })).flatMap(({ tools = [] }) => tools)
  const { text } = await client.call('runs.readLog', { runId: await begun, toolCallId: call?.toolCallId })
  expect(text).toContain('begun')
  expect(text).not.toContain('secret-of')
})
