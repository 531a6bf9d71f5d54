/*
 * Checks in the real window that no text is lost or doubled, neither when the person switches
 * topics during a reply nor when the background process is killed during sending. The first test
 * steers the model with two promises, so that a known part of the reply comes while another topic
 * is open. The second one kills the process right after Enter, three times in a row, and counts
 * where the message ended up.
 */
import { expect, test } from 'vitest'

import { readDescriptor } from '#main/startup/descriptor.ts'

import { attachClient } from './client.ts'
import { startModelServer } from './modelServer.ts'
import { createDataFolder } from './owner.ts'
import { connectModel, openWindow, quit } from './window.ts'

/**
 * The end is not included: words(0, 3) gives word0, word1 and word2, each with a space after it.
 */
const words = (from: number, to: number): string[] => Array.from({ length: to - from }, (_, index) => `word${from + index} `)

test('a reply goes on while the person is in another topic, and has no gap when they come back', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  await using window = await openWindow(folder.path)
  const { page } = window
  await connectModel(page, server)
  // Two gates hold the reply after 300 and after 600 words, so the test decides what is on the
  // screen while each part comes.
  const [left, back] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  server.answer = async function* () {
    yield* words(0, 300)
    await left.promise
    yield* words(300, 600)
    await back.promise
    yield* words(600, 900)
  }
  const main = page.getByRole('main')
  const message = page.getByRole('textbox', { name: 'Message' })
  await message.fill('Count')
  await message.press('Enter')
  // The first part must be on the screen before the person leaves, or the reply might not yet have
  // begun.
  await main.getByText('word299').waitFor()
  await page.getByRole('button', { name: 'New topic' }).last().click()
  await page.getByRole('heading', { name: 'What would you like to do?' }).waitFor()
  // This draft belongs to the new topic. It may not follow the person into the old one, and has to
  // be there again at the end.
  await message.fill('Not yet sent')
  // Words 300 to 599 are let go while the new topic is open, so the window has to catch up on them
  // when the person returns.
  left.resolve()
  await page.locator('header button[aria-haspopup="dialog"]').first().click()
  await page.getByRole('dialog').getByText('Count').click()
  await main.getByText('word599').waitFor()
  back.resolve()
  await main.getByText('word899').waitFor()
  await page.getByRole('button', { name: 'Send', exact: true }).waitFor()

  const shown = (await page.getByRole('article').last().innerText()).match(/word\d+/g)
  using client = await attachClient(folder.path)
  const [bot] = await client.brain.call('bots.list')
  const stored = await client.brain.call('chat.history', { botId: bot?.id })
  // The window is compared with the stored reply and then with the full count. A gap, a repeated
  // word or a wrong order breaks at least one of the two.
  expect(shown).toEqual(stored.at(-1)?.content.trim().split(' '))
  expect(shown).toEqual(words(0, 900).map((word) => word.trim()))
  expect(await message.inputValue()).toBe('')
  await page.getByRole('button', { name: 'New topic' }).last().click()
  await expect.poll(() => message.inputValue()).toBe('Not yet sent')
  await quit(window)
}, 120_000)

test('a message whose sending was cut off is in the conversation once, or still in the field', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  await using window = await openWindow(folder.path)
  const { page } = window
  await connectModel(page, server)
  const message = page.getByRole('textbox', { name: 'Message' })
  const sent = (text: string) => page.getByRole('article', { name: 'You' }).filter({ hasText: text })
  for (const text of ['First', 'Second', 'Third']) {
    await message.fill(text)
    await message.press('Enter')
    // The process id is read in each round, because the process that was killed in the round
    // before has been replaced.
    process.kill((await readDescriptor(folder.path)).pid, 'SIGKILL')
    const again = page.getByRole('button', { name: 'Try again' })
    await again.click()
    await again.waitFor({ state: 'detached' })
    await page.getByText('Starting').waitFor({ state: 'detached' })
    // The brain tells what it has, and the composer takes back what it hasn't.
    const inField = async (): Promise<number> => (await message.inputValue()).split('\n').filter((line) => line === text).length
    // One in the conversation and none in the field is right, and so is the reverse. A sum of 0 is
    // a lost message, 2 a doubled one.
    await expect.poll(async () => (await sent(text).count()) + (await inField())).toBe(1)
    // A message that came back to the field is sent again, so that each round ends with an empty
    // field and the text in the conversation once.
    if (await message.inputValue()) await message.press('Enter')
    await expect.poll(() => message.inputValue()).toBe('')
    await expect.poll(() => sent(text).count()).toBe(1)
  }
  await quit(window)
}, 120_000)
