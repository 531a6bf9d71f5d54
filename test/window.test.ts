/*
 * Takes one window through a reload in mid-answer, a killed owner and a start that fails, then
 * opens a second window on the same folder. The model server's `answer` is swapped along the way
 * to control what is said and when. The closing check finds the first answer again after a full
 * restart.
 */
import { mkdir, rename, rmdir } from 'node:fs/promises'
import { join } from 'node:path'

import { test } from 'vitest'

import { readDescriptor } from '#main/startup/descriptor.ts'

import { startModelServer } from './modelServer.ts'
import { createDataFolder } from './owner.ts'
import { connectModel, openWindow, quit } from './window.ts'

test('a person connects a model, talks to the main Bot, and finds it all again after every loss', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  {
    await using window = await openWindow(folder.path)
    const { page } = window
    await connectModel(page, server)

    // Holds the answer open between its halves until `resolve` is called, so the reload surely
    // happens while it is still being written.
    const { promise: finish, resolve } = Promise.withResolvers<void>()
    server.answer = async function* () {
      yield 'The first half, '
      await finish
      yield 'and the second.'
    }
    const message = page.getByRole('textbox', { name: 'Message' })
    await message.fill('How are you?')
    await message.press('Enter')
    await page.getByRole('main').getByText('The first half,').waitFor()
    await page.reload()
    await page.getByRole('article').getByText('How are you?').waitFor()
    resolve()
    await page.getByRole('main').getByText('The first half, and the second.').waitFor()

    process.kill((await readDescriptor(folder.path)).pid, 'SIGKILL')
    await page.getByText('Starting').waitFor()
    const again = page.getByRole('button', { name: 'Try again' })
    await again.waitFor()
    // With a folder where the database file belongs, the next try can't open it; the real file
    // waits under another name and is put back afterwards.
    const data = join(folder.path, 'veskbot.db')
    await rename(data, `${data}.away`)
    await mkdir(data)
    await again.click()
    // The button has to vanish before it is awaited again, or the second wait would be met by the
    // old one.
    await again.waitFor({ state: 'detached' })
    await again.waitFor()
    await rmdir(data)
    await rename(`${data}.away`, data)
    await again.click()
    await page.getByText('Starting').waitFor({ state: 'detached' })
    server.answer = () => ['Of course.']
    await message.fill('Still there?')
    await message.press('Enter')
    await page.getByRole('main').getByText('Of course.').waitFor()
    await quit(window)
  }
  await using window = await openWindow(folder.path)
  await window.page.getByRole('main').getByText('The first half, and the second.').waitFor()
  await quit(window)
}, 120_000)
