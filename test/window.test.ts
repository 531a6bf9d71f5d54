import { type Browser, chromium, type Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { readDescriptor } from '#main/startup/descriptor.ts'
import { devToolsAddress } from '#platform/shell/testing/devToolsAddress.ts'

import { startModelServer, testModel } from './modelServer.ts'
import { createDataFolder, type Program, startOwner, startProgram } from './owner.ts'

interface Window extends AsyncDisposable {
  readonly page: Page
  readonly program: Program
}

/** Starts the program as a person does, and joins its window. */
async function openWindow(dataDir: string): Promise<Window> {
  const program = startProgram(dataDir, [], { VESKBOT_DEVTOOLS: '1', LANG: 'en_US.UTF-8', LANGUAGE: 'en' })
  const browser = await chromium.connectOverCDP(await devToolsAddress(`${dataDir}/gui-instance`, AbortSignal.timeout(30_000)))
  return {
    page: await firstPage(browser),
    program,
    async [Symbol.asyncDispose]() {
      await browser.close()
      await program[Symbol.asyncDispose]()
    },
  }
}

async function firstPage(browser: Browser): Promise<Page> {
  const [context] = browser.contexts()
  return context?.pages()[0] ?? (await context?.waitForEvent('page')) ?? expect.fail('The program has no window')
}

/** Quits as the system asks for it at log-out; the owner has then ended as well. */
async function quit({ program }: Window): Promise<void> {
  process.kill(program.pid, 'SIGTERM')
  expect(await program.ended).toBe(0)
}

test('a person connects a model, talks to the main Bot, and finds it all again after every loss', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  {
    await using window = await openWindow(folder.path)
    const { page } = window
    await page.getByRole('button', { name: 'Another service' }).click()
    await page.getByLabel('Address').fill(server.baseUrl)
    await page.getByRole('button', { name: 'Connect' }).click()
    await page.getByText(testModel).click()
    await page.getByRole('button', { name: 'Get started' }).click()

    const { promise: finish, resolve } = Promise.withResolvers<void>()
    server.answer = async function* () {
      yield 'The first half, '
      await finish
      yield 'and the second.'
    }
    const message = page.getByRole('textbox', { name: 'Message' })
    await message.fill('How are you?')
    await message.press('Enter')
    await page.getByText('The first half,').waitFor()
    await page.reload()
    await page.getByText('How are you?').waitFor()
    resolve()
    await page.getByText('The first half, and the second.').waitFor()

    process.kill((await readDescriptor(folder.path)).pid, 'SIGKILL')
    await page.getByText('Starting').waitFor()
    await using owner = startOwner(folder.path)
    await page.getByText('Starting').waitFor({ state: 'detached' })
    server.answer = () => ['Of course.']
    await message.fill('Still there?')
    await message.press('Enter')
    await page.getByText('Of course.').waitFor()
    await quit(window)
    expect(await owner.ended).toBe(0)
  }
  await using window = await openWindow(folder.path)
  await window.page.getByText('The first half, and the second.').waitFor()
  await quit(window)
}, 120_000)
