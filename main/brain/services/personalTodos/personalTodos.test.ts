import { expect, test } from 'vitest'

import type { Piece } from '../../../../test/modelServer.ts'
import { startTestBot } from '../../testBot.ts'
import { localDue } from './localDue.ts'

test('a Bot notes something for the person at their own hour, who moves and ticks it, and the Bot reads that', async () => {
  await using bot = await startTestBot()
  const { client } = bot.brain
  let changes = 0
  client.on('inbox.changed', () => changes++)
  const dueAt = '2026-03-04T23:30:00Z'
  const said: Piece[][] = [[{ tool: 'personal_todo', input: { action: 'create', title: 'Call the bank', dueAt, id: 'none', color: null } }], ['Noted']]
  // Each request takes the next scripted turn; once the list is empty the server just says 'Yes'.
  bot.server.answer = () => said.shift() ?? ['Yes']
  const reply = await bot.ask('Remind me')
  const [todo] = await client.call('personalTodos.list', {})
  expect(todo).toMatchObject({ title: 'Call the bank', dueAt: localDue(dueAt), origin: { botId: bot.id, messageId: reply.id } })
  expect(changes).toBeGreaterThan(0)
  if (!todo) return

  const { id, title } = todo
  const written = '2026-03-05T09:30:00+05:45'
  const moved = await client.call('personalTodos.update', { id, title, dueAt: written })
  // Moments are compared, not texts, because the answer is in this computer's zone: 09:30 at
  // +05:45 may come back as 03:45 at +00:00.
  expect(Date.parse(moved.dueAt ?? '')).toBe(Date.parse(written))
  await client.call('personalTodos.setStatus', { id, status: 'done', unchangedSince: moved.updatedAt })
  said.push([{ tool: 'personal_todo', input: { action: 'list', status: 'done' } }], ['All done'])
  await bot.ask('What have I done?')
  expect(JSON.stringify(bot.server.requests.at(-1)?.messages)).toContain(`[x] Call the bank (${moved.dueAt})`)
  await client.call('personalTodos.delete', { id, confirmed: true })
  await expect(client.call('personalTodos.setStatus', { id, status: 'open' })).rejects.toThrow('personal_todo_gone')
  expect(await client.call('personalTodos.counts')).toEqual({ open: 0, done: 0 })
})

// Row one adds 5:45 to 23:30 and lands on the next day; row two is 01:00 in UTC, and 3:30 less is
// 21:30 the day before. A date without a time has no zone to move.
test.each([
  ['Asia/Kathmandu', '2026-03-04T23:30:00Z', '2026-03-05T05:15:00+05:45'],
  ['America/St_Johns', '2026-03-04T02:00:00+01:00', '2026-03-03T21:30:00-03:30'],
  ['UTC', '2026-03-04', '2026-03-04'],
])('in %s %s is %s', (zone, given, local) => {
  const { TZ } = process.env
  process.env['TZ'] = zone
  try {
    expect(localDue(given)).toBe(local)
  } finally {
    // Node turns a value assigned to `process.env` into text, so putting `undefined` back would
    // leave a zone called 'undefined'.
    if (TZ === undefined) delete process.env['TZ']
    else process.env['TZ'] = TZ
  }
})
