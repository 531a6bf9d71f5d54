/*
 * Checks receipts from end to end and the tally by itself. The first test lets a test bot work
 * through scripted tool calls, then asks for the receipt over the client and compares it with what
 * those calls did. The second feeds `tally` more keys than it lists.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import { realTarget } from '#platform/base/realTarget.ts'

import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { startTestBot } from '../../testBot.ts'
import { noLeave } from '../../tools/wants.ts'
import { tally } from './activity.ts'

test('a receipt tells what a run read, changed and spent', async () => {
  // Filled in once the bot has started, since its folder depends on the bot's id; the closure
  // below reads it only when a tool asks for leave.
  let home = ''
  const allowed = defineService((brain) => {
    // Refusing `list_dir` is what gives the one blocked action in the receipt.
    runs(brain).authorize = async ({ name }) => (name === 'list_dir' ? { allow: false } : { allow: true, leave: { ...noLeave, path: (wanted) => realTarget(join(home, wanted)) } })
    return { brain }
  }, { isFirst: true })
  await using bot = await startTestBot({ services: { zAllowed: allowed } })
  const { client } = bot.brain
  home = join(await realTarget(bot.dataDir), 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
  await writeFile(join(home, 'a.txt'), 'a\n')
  const calls = [
    { tool: 'read_file', input: { path: 'a.txt' } }, { tool: 'write_file', input: { path: 'b.txt', content: 'b\nc\n' } }, { tool: 'list_dir', input: { path: '.' } },
    { tool: 'todo_update', input: { expectedVersion: 0, goal: '', items: [{ id: '1', title: 'One', status: 'done' }] } },
  ]
  // Each request takes the next call, and 'Done' once they run out: four calls and the final
  // answer make the 5 requests expected below.
  bot.server.answer = () => [calls.shift() ?? 'Done']
  const reply = await bot.ask('Copy')
  const runId = reply.runId ?? ''
  const receipt = await client.call('runs.receipt', { runId })
  // The file read shows up under its folder, hence `home` as the key. No request has a known cost,
  // so `costUsd` is null and not 0.
  expect(receipt).toMatchObject({
    messageId: reply.id, source: 'chat', outcome: 'done', reasonCode: null,
    inputs: { files: { total: 1, items: [{ key: home, count: 1 }] }, web: { total: 0 } },
    outputs: { files: [{ path: 'b.txt', kind: 'add', added: 2, removed: 0 }], filesTotal: 1, added: 2 },
    actions: { commands: 0, blocked: 1 },
    cost: { shared: false, requests: 5, tokens: 85, costUsd: null, unknownCostRequests: 5 },
    unverified: { openTodos: 0, todoTotal: 1 },
    model: { id: 'test-model' },
  })
  expect(receipt.uncertain).toBeUndefined()
  expect(await client.call('audit.list', { botId: bot.id, kind: 'file.written' })).toMatchObject([{ runId, detail: { path: join(home, 'b.txt'), toolName: 'write_file' } }])
  // A message id is not a run id, even if that message has a receipt.
  await expect(client.call('runs.receipt', { runId: reply.id })).rejects.toThrow('unknown_run')
})

test('a tally names the keys that count most, and sums up the others', () => {
  // 0 to 7 occur once, 8 and 9 twice, 12 in all. The eight listed keys cover 2 + 2 + 6 = 10, which
  // leaves 2 for the others.
  const keys = Array.from({ length: 10 }, (_, index) => [`${index}`, ...(index > 7 ? [`${index}`] : [])]).flat()
  expect(tally(keys)).toEqual({ total: 12, items: ['8', '9', '0', '1', '2', '3', '4', '5'].map((key) => ({ key, count: Number(key) > 7 ? 2 : 1 })), others: 2 })
})
