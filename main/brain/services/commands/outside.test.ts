import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import type { Approval } from '#contract/approvals/approval.ts'
import { availability } from '#platform/sandbox/sandbox.ts'

import { callTool } from '../../testCommands.ts'
import { startTestBot } from '../../testBot.ts'
import { createDataFolder } from '../../testBrain.ts'

const { available } = await availability()

test.runIf(available)('what the sandbox stopped runs outside of it only when the person says so, each time', async () => {
  await using elsewhere = await createDataFolder()
  await using bot = await startTestBot()
  const { client } = bot.brain
  await client.call('permissions.set', { levels: { run_command: 'always' } })
  const home = join(bot.dataDir, 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
  await writeFile(join(home, 'save'), `#!/bin/sh\necho saved >> ${elsewhere.path}/file`)
  await chmod(join(home, 'save'), 0o755)
  const cards: Approval[] = []
  client.on('approval.requested', (card) => {
    cards.push(card)
    void client.call('approvals.resolve', { id: card.id, decision: 'allow', remember: false })
  })

  expect(await callTool(bot, 'run_command', { command: './save', outside_sandbox: true })).toContain('The sandbox has not stopped')
  expect(await callTool(bot, 'run_command', { command: './save' })).toContain('call again with outside_sandbox')
  await expect(readFile(join(elsewhere.path, 'file'))).rejects.toThrow()
  cards.length = 0
  expect(await callTool(bot, 'run_command', { command: './save', outside_sandbox: true })).toMatch(/^\[Exit code 0/)
  // Nobody could know what it does the next time.
  expect(cards).toMatchObject([{ risk: 'danger', directRunRemember: false, facts: expect.arrayContaining([{ kind: 'warning', value: 'outside_sandbox', risk: 'danger' }]) }])
  expect(await readFile(join(elsewhere.path, 'file'), 'utf8')).toBe('saved\n')
})
