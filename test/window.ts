import { type Browser, chromium, type Page } from 'playwright-core'
import { expect } from 'vitest'

import { devToolsAddress } from '#platform/shell/testing/devToolsAddress.ts'

import { type ModelServer, testModel } from './modelServer.ts'
import { type Program, startProgram } from './owner.ts'

export interface Window extends AsyncDisposable {
  readonly page: Page
  readonly program: Program
}

/** Starts the program as a person does, and joins its window. */
export async function openWindow(dataDir: string, environment: NodeJS.ProcessEnv = {}): Promise<Window> {
  const program = startProgram(dataDir, [], { VESKBOT_DEVTOOLS: '1', LANG: 'en_US.UTF-8', LANGUAGE: 'en', ...environment })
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
export async function quit({ program }: Window): Promise<void> {
  process.kill(program.pid, 'SIGTERM')
  expect(await program.ended).toBe(0)
}

/** Goes through the first questions, so that Bots answer with this server's model. */
export async function connectModel(page: Page, { baseUrl }: ModelServer): Promise<void> {
  await page.getByRole('button', { name: 'Get started' }).click()
  await page.getByRole('button', { name: 'Another service' }).click()
  await page.getByLabel('Address').fill(baseUrl)
  await page.getByRole('button', { name: 'Connect' }).click()
  await page.getByText(testModel).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('button', { name: 'Not now' }).click()
  await page.getByRole('button', { name: 'Just start chatting' }).click()
}
