/*
 * Runs file reading through a whole test Bot, with a scripted server in the place of the model, so
 * that the Bot's reply shows what the tool gave back. Each test starts with its own Bot and a home
 * folder inside that Bot's data folder. The last test looks only at the registry of tools.
 */
import { mkdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import { lastText } from '../../../test/modelServer.ts'
import { tools } from '../registry.generated.ts'
import { startTestBot, type TestBot } from '../testBot.ts'
import { parametersOf } from './tool.ts'

let bot: TestBot
let home: string
beforeEach(async () => {
  bot = await startTestBot()
  home = join(bot.dataDir, 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
})
afterEach(() => bot[Symbol.asyncDispose]())

/** Lets the model call the tool and then repeat what it got; gives the whole reply. */
async function callTool(tool: string, input: unknown): Promise<string> {
  // One question leads to two requests: the first is answered with the tool call, the second ends
  // in a tool message, whose text becomes the reply.
  bot.server.answer = (request) => (request.messages.at(-1)?.role === 'tool' ? [lastText(request)] : [{ tool, input }])
  return (await bot.ask('Please')).content
}

test('a Bot reads a file of its folder and answers', async () => {
  await writeFile(join(home, 'list.txt'), 'milk\nbread\nsalt\n')
  expect(await callTool('read_file', { path: 'list.txt' })).toBe('milk\nbread\nsalt\n')
  expect(bot.server.requests[0]?.tools).toContainEqual(expect.objectContaining({ function: expect.objectContaining({ name: 'read_file' }) }))
  // Offsets count lines from 0: offset 1 skips milk, limit 1 stops after bread, so reading goes on
  // at 2.
  expect(await callTool('read_file', { path: join(home, 'list.txt'), offset: 1, limit: 1 })).toBe('bread\n\n[There is more: read on with offset 2.]')
})

test('it reads nothing that was refused, misnamed, or lies elsewhere, and learns why', async () => {
  await writeFile(join(home, 'list.txt'), 'milk')
  await writeFile(join(bot.dataDir, 'secret'), 'key')
  await symlink(join(bot.dataDir, 'secret'), join(home, 'link'))
  // A link, a climbing path and an absolute path all lead to the same file; three steps up from
  // bots/<id>/home is the data folder.
  for (const path of ['link', '../../../secret', join(bot.dataDir, 'secret')]) {
    expect(await callTool('read_file', { path })).toContain('so nothing ran')
  }
  expect(await callTool('read_file', { path: 'missing' })).toBe('There is no such file.')
  expect(await callTool('read_file', { path: 'list.txt', offset: -1 })).toContain('The arguments were not valid')
})

test('every tool has a name of its own and arguments that a model can be told', () => {
  const all = Object.values(tools).flatMap((folder) => Object.entries(folder))
  // Names within one folder can't clash, being keys of one object, so a difference here means that
  // two folders export the same name.
  expect(all.map(([name]) => name)).toEqual([...new Set(all.map(([name]) => name))])
  for (const [, tool] of all) expect(parametersOf(tool)).toMatchObject({ type: 'object' })
})
