/*
 * Drives real commands through a test bot and checks when one gets out of the sandbox and what the
 * person is asked on the way. A listener collects the approval cards and answers them at once,
 * since a command waits for that answer. The first test allows without remembering, and the second
 * remembers whatever a card offers, so a later call without cards shows that a grant held. Calls
 * build on those before them, so their order matters.
 */
import { once } from 'node:events'
import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import type { Approval } from '#contract/approvals/approval.ts'
import { availability } from '#platform/sandbox/sandbox.ts'

import { callTool } from '../../testCommands.ts'
import { startTestBot } from '../../testBot.ts'
import { createDataFolder } from '../../testBrain.ts'

/**
 * Awaited at the top level because `runIf` needs the value while the tests are being registered.
 */
const { available } = await availability()

test.runIf(available)('what the sandbox stopped runs outside of it only when the person says so, each time', async () => {
  await using elsewhere = await createDataFolder()
  await using bot = await startTestBot()
  const { client } = bot.brain
  await client.call('permissions.set', { levels: { run_command: 'always' } })
  const home = join(bot.dataDir, 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
  // The target lies in a second data folder, outside the bot's own, so the sandbox stops the
  // write. It appends, so a second successful run would leave a second line in the file.
  await writeFile(join(home, 'save'), `#!/bin/sh\necho saved >> ${elsewhere.path}/file`)
  await chmod(join(home, 'save'), 0o755)
  const cards: Approval[] = []
  client.on('approval.requested', (card) => {
    cards.push(card)
    void client.call('approvals.resolve', { id: card.id, decision: 'allow', remember: false })
  })

  // Asking to go outside is turned down as long as the sandbox has not stopped this command, so
  // this call has to come before the plain one.
  expect(await callTool(bot, 'run_command', { command: './save', outside_sandbox: true })).toContain('The sandbox has not stopped')
  expect(await callTool(bot, 'run_command', { command: './save' })).toContain('call again with outside_sandbox')
  // The file does not exist yet, so neither of the two calls got through to it.
  await expect(readFile(join(elsewhere.path, 'file'))).rejects.toThrow()
  // Emptied in place, because the listener pushes into this same array. What is checked below then
  // belongs to the last call.
  cards.length = 0
  expect(await callTool(bot, 'run_command', { command: './save', outside_sandbox: true })).toMatch(/^\[Exit code 0/)
  // Nobody could know what it does the next time.
  expect(cards).toMatchObject([{ risk: 'danger', directRunRemember: false, facts: expect.arrayContaining([{ kind: 'warning', value: 'outside_sandbox', risk: 'danger' }]) }])
  expect(await readFile(join(elsewhere.path, 'file'), 'utf8')).toBe('saved\n')
})

test.runIf(available)('what the person allows commands for good is asked once, and holds for just that', async () => {
  await using bot = await startTestBot()
  const { client } = bot.brain
  await client.call('permissions.set', { levels: { run_command: 'always' } })
  const cards: Approval[] = []
  client.on('approval.requested', (card) => {
    cards.push(card)
    // `directRunRemember` is either false or an object that names the program. The stronger answer
    // is sent only where the card offers it.
    const isDirect = !!card.directRunRemember
    void client.call('approvals.resolve', { id: card.id, decision: 'allow', remember: card.canRemember, ...(isDirect && { rememberDirectRun: true }) })
  })
  const asked = async (input: object): Promise<{ text: string; cards: Approval[] }> => {
    cards.length = 0
    const text = await callTool(bot, 'run_command', input)
    // A copy, as the next call empties the shared array and would take the cards out of this
    // result too.
    return { text, cards: [...cards] }
  }

  // Port 0 lets the system pick a free one, so the port is known only once the server listens.
  const server = createServer((_, answer) => answer.end('served')).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address()
  const port = typeof address === 'object' ? address?.port : undefined
  const command = `curl -sS http://localhost:${port}/`
  const first = await asked({ command })
  expect(first).toMatchObject({ text: expect.stringContaining('served'), cards: [{ category: 'web', canRemember: true }] })
  expect(await asked({ command })).toMatchObject({ text: expect.stringContaining('served'), cards: [] })
  // The grant holds for curl at this address. With `; echo` a second program takes part, which has
  // no grant yet, so one card comes up; its answer adds the echo entry found in the settings
  // below.
  expect((await asked({ command: `${command}; echo` })).cards).toHaveLength(1)
  server.close()

  const missing = { command: 'cat /missing/file' }
  // Runs inside first, since going outside is offered only after the sandbox has stopped the same
  // command.
  await asked(missing)
  expect((await asked({ ...missing, outside_sandbox: true })).cards).toMatchObject([{ directRunRemember: { program: missing.command } }])
  // This call does not ask to go outside. The remembered command takes it there without a card,
  // which the audit entry read below confirms with `grant_matched` and `outsideSandbox`.
  expect((await asked(missing)).cards).toEqual([])
  const { sandboxAutoOutsideCommands, sandboxAutoLocalServices } = await client.call('settings.get')
  expect(sandboxAutoOutsideCommands).toMatchObject([{ pattern: missing.command, source: 'user' }])
  expect(sandboxAutoLocalServices).toMatchObject([{ program: 'curl', target: `localhost:${port}` }, { program: 'echo', target: `localhost:${port}` }])
  const [latest] = await client.call('audit.list', { botId: bot.id, kind: 'exec.started', limit: 1 })
  expect(latest?.detail).toMatchObject({ programs: ['cat'], commandReads: ['/missing/file'], policySteps: expect.arrayContaining(['grant_matched']), outsideSandbox: true })

  // What it does lies in a file, whoever starts it.
  const built = { command: 'stdbuf -o0 make -f /missing/file' }
  await asked(built)
  // The card still comes, but offers nothing to remember: the same line could do something else
  // once the makefile changes.
  expect((await asked({ ...built, outside_sandbox: true })).cards).toMatchObject([{ directRunRemember: false }])
})
