/*
 * Follows one conversation through three starts on the same data folder. The first start creates
 * it and waits until its picture is on disk. The second holds the owner back to compare that
 * picture with the live view, then clears the picture; the third is held back too and shows that
 * nothing of it is left, though the conversation itself is.
 */
import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { startModelServer } from './modelServer.ts'
import { createDataFolder } from './owner.ts'
import { connectModel, openWindow, quit } from './window.ts'

/** Starts the program with an owner that doesn't begin until it is let go. */
async function openWithoutBrain(dataDir: string) {
  const hold = join(dataDir, 'hold')
  await writeFile(hold, '')
  // Node runs this import before the program's own entry, in every process that inherits the
  // variable. Only the background one loops, sleeping up to 20 ms a round until the hold file is
  // gone; the wait blocks its thread, so nothing else begins there meanwhile.
  const script = `
    const { existsSync } = process.getBuiltinModule('node:fs')
    const moment = new Int32Array(new SharedArrayBuffer(4))
    while (process.argv.includes('--veskbot-background') && existsSync(${JSON.stringify(hold)})) Atomics.wait(moment, 0, 0, 20)`
  const window = await openWindow(dataDir, { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(script)}` })
  return { window, letGo: () => rm(hold) }
}

test('a start shows the last conversation before the brain is there, then the live one in its very place', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  {
    await using window = await openWindow(folder.path)
    await connectModel(window.page, server)
    const message = window.page.getByRole('textbox', { name: 'Message' })
    await message.fill('Good morning')
    await message.press('Enter')
    const kept = join(folder.path, 'gui-instance', 'gui-display', 'startup-display.json')
    // Quitting sooner could leave nothing to show at the next start. A file that isn't there yet
    // reads as empty text, which keeps the poll going.
    await expect.poll(() => readFile(kept, 'utf8').catch(() => ''), { timeout: 20_000 }).toContain('You said: Good morning')
    await quit(window)
  }
  {
    const { window, letGo } = await openWithoutBrain(folder.path)
    await using _window = window
    const { page } = window
    const picture = page.getByRole('region', { name: 'Your last view' })
    /** Where the sidebar and the conversation show the reply. */
    const places = () => Promise.all([0, 1].map((index) => page.getByText('You said: Good morning').nth(index).boundingBox()))
    await picture.waitFor()
    // Measured while the owner is still held, so these boxes belong to the picture and not to the
    // live page.
    const before = await places()
    await letGo()
    await picture.waitFor({ state: 'detached' })
    expect(await places()).toEqual(before)
    await page.keyboard.press('Control+Comma')
    await page.getByRole('button', { name: 'Clear' }).click()
    await page.getByText('The start-up view was cleared').waitFor()
    await quit(window)
  }
  const { window, letGo } = await openWithoutBrain(folder.path)
  await using _window = window
  await window.page.getByText('Starting').waitFor()
  // `count` doesn't wait, so the line above has to see the page first, and the owner must still be
  // held, or the live conversation would be counted.
  expect(await window.page.getByText('Good morning').count()).toBe(0)
  await letGo()
  await window.page.getByRole('main').getByText('You said: Good morning').waitFor()
  await quit(window)
}, 120_000)
