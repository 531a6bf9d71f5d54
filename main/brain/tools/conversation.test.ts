/*
 * Runs a Bot against a scripted model server to check replies that carry files and searches over
 * earlier talk. The helper use scripts two tool calls and then lets the model repeat the last text
 * it was sent, so a reply's content is the tool's own output. The steps share one Bot and one
 * conversation, and the later searches depend on what the earlier questions left there.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { ReadMessagesSearchResultSchema } from '#contract/chat/readMessages.ts'
import { realTarget } from '#platform/base/realTarget.ts'

import { lastText } from '../../../test/modelServer.ts'
import { defineService } from '../brain.ts'
import { runs } from '../engine/runs.ts'
import { startTestBot } from '../testBot.ts'
import { noLeave } from './wants.ts'

test('a Bot puts a file into its reply, and finds what was said elsewhere', async () => {
  let home = ''
  const permissions = defineService((brain) => {
    // Reads home only when a path is authorized, so it may still be empty while the Bot starts; it
    // has to be set before the first tool call.
    runs(brain).authorize = async () => ({ allow: true, leave: { ...noLeave, path: (wanted) => realTarget(join(home, wanted)) } })
    return {}
  }, { isFirst: true })
  await using bot = await startTestBot({ services: { zPermissions: permissions } })
  const { client } = bot.brain
  home = join(await realTarget(bot.dataDir), 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
  await writeFile(join(home, 'list.txt'), 'Milk')
  const use = (tool: string, input: object) => {
    // The tool group is loaded in the same turn, before the call that may need it.
    const said = [{ tool: 'tool_discover', input: { groups: ['messages'] } }, { tool, input }]
    bot.server.answer = (request) => [said.shift() ?? lastText(request)]
    return bot.ask('Go')
  }
  const reply = await use('send_file', { path: 'list.txt' })
  // Milk is four bytes, hence size 4.
  expect(reply.attachments).toMatchObject([{ kind: 'file', name: 'list.txt', mimeType: 'text/plain', size: 4 }])
  expect(await client.call('audit.list', { kind: 'file.sent' })).toMatchObject([{ detail: { path: join(home, 'list.txt') } }])
  expect((await use('send_file', { path: '.' })).content).toContain('Only a file')
  // No plan.pdf was written, so the call fails while the model still claims delivery; that
  // mismatch is what raises the notice.
  const said = [{ tool: 'send_file', input: { path: 'plan.pdf' } }, 'Here is plan.pdf']
  bot.server.answer = () => [said.shift() ?? 'Sorry']
  await bot.ask('Send the plan')
  expect(await client.call('chat.notices', { conversationId: reply.conversationId })).toMatchObject([{ kind: 'attachment_delivery_missing' }])

  bot.server.answer = () => ['The tide is high']
  await bot.ask('How is the tide?')
  const { conversationId } = reply
  const search = await use('read_messages', { mode: 'search', query: 'tide is high' })
  const found = ReadMessagesSearchResultSchema.parse(JSON.parse(search.content))
  // The discovery call comes first in the run, so the last tool entry is read_messages.
  const kept = await client.call('runs.readLog', { runId: search.runId ?? '', toolCallId: search.tools?.at(-1)?.toolCallId })
  expect(JSON.parse(kept.text)).toEqual(found)
  expect(found.items).toMatchObject([{ conversationId, source: { kind: 'dm', botId: bot.id } }])
  expect((await use('read_messages', { mode: 'read', conversationId, limit: 50 })).content).toContain('person, ')
  // A Bot's id is not a conversation's id, and is answered as unknown.
  expect((await use('read_messages', { mode: 'read', conversationId: bot.id })).content).toContain('no such conversation')
})
