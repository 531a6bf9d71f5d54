/*
 * Lets a bot write files through its tool and reads them back from its home, to see what the
 * format command did to them. The replaced authorize allows each run and picks the folder where
 * commands start, which lets the test make starting fail.
 */
import { mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import { realTarget } from '#platform/base/realTarget.ts'

import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { startTestBot } from '../../testBot.ts'
import { callTool } from '../../testCommands.ts'
import { noLeave } from '../../tools/wants.ts'
import { workplaceOf } from '../../tools/workplace.ts'

test('what a Bot writes is formatted by the person’s command, which can’t be made to do anything else', async () => {
  let canStart = true
  const allowed = defineService((brain) => {
    runs(brain).authorize = async (_, { request }) => {
      const { primary: cwd } = workplaceOf(brain, request)
      // Once canStart is false, commands are sent to a folder that doesn't exist, while paths
      // still resolve to the real one. Writing works then, but formatting can't.
      return { allow: true, leave: { ...noLeave, path: (wanted) => realTarget(join(cwd, wanted)), command: async () => ({ cwd: canStart ? cwd : join(cwd, 'gone'), rules: undefined }) } }
    }
    return {}
  }, { isFirst: true })
  await using bot = await startTestBot({ services: { zAllowed: allowed } })
  const { client } = bot.brain
  const home = join(bot.dataDir, 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
  const hooks = { formatOnWrite: true, formatCommand: 'sed -i s/a/b/g --', notifyOnCompletion: false }
  await expect(client.call('botHooks.set', { botId: bot.id, config: { ...hooks, formatCommand: ' ' } })).rejects.toThrow()
  expect(await client.call('botHooks.set', { botId: bot.id, config: hooks })).toEqual({ botId: bot.id, config: hooks })

  // The quote, the spaces and the command substitution would each break an unquoted command line.
  // If the shell ran the substitution, a file x would appear.
  const name = "it's $(touch x).txt"
  expect(await callTool(bot, 'write_file', { path: name, content: 'aha' })).toContain('formatted afterwards')
  expect(await readFile(join(home, name), 'utf8')).toBe('bhb')
  await expect(readFile(join(home, 'x'))).rejects.toThrow('ENOENT')
  // The command false exits with 1, which must show in the tool's answer.
  await client.call('botHooks.set', { botId: bot.id, config: { ...hooks, formatCommand: 'false' } })
  expect(await callTool(bot, 'write_file', { path: 'a', content: 'a' })).toContain('could not be formatted')
  canStart = false
  expect(await callTool(bot, 'write_file', { path: 'b', content: 'b' })).toContain('could not be formatted')
  // The failed formatting leaves the written file in place.
  expect(await readFile(join(home, 'b'), 'utf8')).toBe('b')
})
