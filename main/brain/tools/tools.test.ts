import { mkdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import type { Payload } from '#contract/rpc/tables.ts'
import type { Events } from '#contract/events.ts'

import { lastText, type ModelServer, startModelServer, testModel } from '../../../test/modelServer.ts'
import { tools } from '../registry.generated.ts'
import { createDataFolder, startTestBrain, type TestBrain } from '../testBrain.ts'
import { parametersOf } from './tool.ts'

let server: ModelServer
let folder: Awaited<ReturnType<typeof createDataFolder>>
let brain: TestBrain
let home: string
let botId: string

beforeEach(async () => {
  server = await startModelServer()
  folder = await createDataFolder()
  brain = await startTestBrain(folder.path)
  const { client } = brain
  const { id: provider } = await client.call('customProviders.upsert', {
    name: 'Mine', baseUrl: server.baseUrl, api: 'openai-completions', models: [{ id: testModel }],
  })
  await client.call('settings.set', { initializeMainBot: true, defaultModel: { provider, id: testModel, thinkingLevel: 'off' } })
  botId = (await client.call('bots.list'))[0]?.id ?? ''
  home = join(folder.path, 'bots', botId, 'home')
  await mkdir(home, { recursive: true })
})
afterEach(async () => {
  await brain.stop()
  await folder[Symbol.asyncDispose]()
  await server[Symbol.asyncDispose]()
})

/** Lets the model call the tool and then repeat what it got; gives the whole reply. */
async function callTool(tool: string, input: unknown): Promise<string> {
  server.answer = (request) => (request.messages.at(-1)?.role === 'tool' ? [lastText(request)] : [{ tool, input }])
  const done = new Promise<Payload<Events, 'chat.done'>>((resolve) => brain.client.on('chat.done', resolve))
  const { assistantMessageId } = await brain.client.call('chat.send', { botId, text: 'Please' })
  await done
  const messages = await brain.client.call('chat.history', { botId })
  return messages.find(({ id }) => id === assistantMessageId)?.content ?? ''
}

test('a Bot reads a file of its folder and answers', async () => {
  await writeFile(join(home, 'list.txt'), 'milk\nbread\nsalt\n')
  expect(await callTool('read_file', { path: 'list.txt' })).toBe('milk\nbread\nsalt\n')
  expect(server.requests[0]?.tools).toContainEqual(expect.objectContaining({ function: expect.objectContaining({ name: 'read_file' }) }))
  expect(await callTool('read_file', { path: join(home, 'list.txt'), offset: 1, limit: 1 })).toBe('bread\n\n[There is more: read on with offset 2.]')
})

test('it reads nothing that was refused, misnamed, or lies elsewhere, and learns why', async () => {
  await writeFile(join(home, 'list.txt'), 'milk')
  await writeFile(join(folder.path, 'secret'), 'key')
  await symlink(join(folder.path, 'secret'), join(home, 'link'))
  for (const path of ['link', '../../../secret', join(folder.path, 'secret')]) {
    expect(await callTool('read_file', { path })).toContain('so nothing ran')
  }
  expect(await callTool('read_file', { path: 'missing' })).toBe('There is no such file.')
  expect(await callTool('read_file', { path: 'list.txt', offset: -1 })).toContain('The arguments were not valid')
})

test('every tool has a name of its own and arguments that a model can be told', () => {
  const all = Object.values(tools).flatMap((folder) => Object.entries(folder))
  expect(all.map(([name]) => name)).toEqual([...new Set(all.map(([name]) => name))])
  for (const [, tool] of all) expect(parametersOf(tool)).toMatchObject({ type: 'object' })
})
