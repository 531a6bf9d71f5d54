/*
 * Two Bots write in one picked folder while a promise holds the first write open, so that the
 * second has to wait its turn. `entered` records who got into the tool and in which order, and the
 * `chat.tool` news shows what the person is told meanwhile. The steps poll for the state that the
 * next one relies on instead of sleeping for a fixed time.
 */
import { mkdtemp, realpath, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import * as z from 'zod'

import { startTestBot } from '../../testBot.ts'
import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { defineTool } from '../../tools/tool.ts'
import { noLeave } from '../../tools/wants.ts'

test('a Bot that changes files waits for another one in the same folder, and the person sees for whom', async () => {
  const folder = await realpath(await mkdtemp(join(tmpdir(), 'folderTurns-')))
  onTestFinished(() => rm(folder, { recursive: true }))
  // Both writes await this one promise: it keeps the first inside the tool, and once it is
  // resolved the second passes without a stop.
  const gate = Promise.withResolvers<void>()
  const entered: string[] = []
  const write = defineTool({
    schema: z.strictObject({ path: z.string() }), description: 'Writes', attributes: { readOnly: false },
    policy: { category: 'write_file', operation: 'write', wants: ({ path }) => ({ writes: [path] }) },
  }, (_, run) => async () => {
    entered.push(run.request.bot.name)
    await gate.promise
    return 'written'
  })
  // Each call is allowed at once, so no write is held up by a question for permission.
  const allowed = defineService((brain) => ((runs(brain).authorize = async () => ({ allow: true, leave: noLeave })), {}), { isFirst: true })
  await using bot = await startTestBot({ tools: { tests: { write } }, services: { zPermissions: allowed } })
  const { client, picks } = bot.brain
  // The answer depends on the last message alone, so one server can serve both Bots: each writes
  // once and then says Done.
  bot.server.answer = (request) => (request.messages.at(-1)?.role === 'tool' ? ['Done'] : [{ tool: 'write', input: { path: 'a' } }])

  const send = async (botId: string): Promise<void> => {
    picks.push(folder)
    const picked = await client.call('workplaces.pick', { botId })
    const { id: topicId } = await client.call('topics.create', { botId })
    await client.call('topics.workplace.set', { botId, topicId, folderId: picked.folder?.id ?? '' })
    await client.call('chat.send', { botId, topicId, text: 'Write' })
  }
  const other = await client.call('bots.create', { name: 'Ben', description: 'Helps', systemPrompt: 'Help.' })
  const waits: unknown[] = []
  client.on('chat.tool', (news) => {
    if (news.waitingFor) waits.push(news)
  })
  await send(bot.id)
  // The first Bot must be inside the tool before the second is sent, or either of them could take
  // the folder first.
  await expect.poll(() => entered).toHaveLength(1)
  await send(other.id)
  await expect.poll(() => waits).toMatchObject([{ botId: other.id, tool: 'write', phase: 'start', waitingFor: entered[0] }])
  expect(entered).toHaveLength(1)
  gate.resolve()
  await expect.poll(() => entered).toEqual([entered[0], 'Ben'])
})
