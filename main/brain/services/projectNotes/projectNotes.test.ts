/*
 * Follows one notes file through five questions to a Bot whose model server gives scripted
 * answers. What the model was told is read from the server's last request, and whether the person
 * hears of a change from the run's receipt. The steps share the file and what was seen of it, so
 * their order matters.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import { realTarget } from '#platform/base/realTarget.ts'

import { texts } from '../../../../test/modelServer.ts'
import { defineService } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { startTestBot } from '../../testBot.ts'
import { noLeave } from '../../tools/wants.ts'

test('a Bot knows the notes of its folder and can write them, and the person hears when somebody else changed them', async () => {
  let home = ''
  const allowAll = defineService((brain) => {
    // Reads home at each request for a path, so it may stay empty until the bot's id is known.
    runs(brain).authorize = async () => ({ allow: true, leave: { ...noLeave, path: (wanted) => realTarget(join(home, wanted)) } })
    return {}
  }, { isFirst: true })
  await using bot = await startTestBot({ services: { ztest: allowAll } })
  home = join(await realTarget(bot.dataDir), 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
  const notes = join(home, 'AGENTS.md')
  const hasNews = async (runId: string | null) => (await bot.brain.client.call('runs.receipt', { runId: runId ?? '' })).projectNotesChanged ?? false
  const told = () => texts(bot.server.requests.at(-1)!).join('\n')

  await writeFile(notes, 'Use tabs')
  const first = await bot.ask('Hello')
  // Notes seen for the first time are no change, hence false.
  expect([told(), await hasNews(first.runId)]).toEqual([expect.stringContaining('Use tabs'), false])
  await writeFile(notes, 'Use spaces')
  const second = await bot.ask('Hello again')
  expect([told(), await hasNews(second.runId)]).toEqual([expect.stringContaining('Use spaces'), true])

  const answers = (content: string) => [{ tool: 'tool_discover', input: { groups: ['files'] } }, { tool: 'project_notes', input: { content } }]
  let left = answers('Use two spaces')
  // Each request takes the next answer: the discovery, then the write, then 'Done' once the list
  // is empty.
  bot.server.answer = () => [left.shift() ?? 'Done']
  await bot.ask('Note that down')
  expect(await readFile(notes, 'utf8')).toBe('Use two spaces\n')
  // The Bot's own text counts as seen, or this run would report it as news.
  expect(await hasNews((await bot.ask('Thanks')).runId)).toBe(false)

  left = answers('Lost')
  await writeFile(notes, 'Not so')
  bot.server.answer = async function* () {
    // One answer is left when the write comes next. The file changes just before it, after the run
    // has read 'Not so', so 'Lost' must not replace it.
    if (left.length === 1) await writeFile(notes, 'By hand')
    yield left.shift() ?? 'Done'
  }
  await bot.ask('Once more')
  expect(await readFile(notes, 'utf8')).toBe('By hand')
})
