import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp } from '../app/testApp.tsx'
import { answerSettings } from './exampleSettings.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

async function openSettings() {
  const app = await showApp({}, answerSettings)
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  await userEvent.keyboard('{Control>},{/Control}')
  return app.brain
}

test('a setting that was not stored is shown as it is stored', async () => {
  const brain = await openSettings()
  const limit = page.getByRole('textbox', { name: 'Stop them after' })
  await limit.fill('29')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('from 30 to 1440')
  await limit.fill('1440')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()

  brain.handle('settings.set', () => {
    throw new RpcError(RpcErrorCodes.internal, 'disk_full')
  })
  await limit.fill('60')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('What you see is what is stored')
  await expect.element(limit).toHaveValue('1440')
  const tray = page.getByRole('switch', { name: 'Show an icon in the tray' })
  await tray.click()
  await expect.element(tray).not.toBeChecked()
})

test('a proxy typed and switched on in one go is saved, and its password doesn’t stay on the screen', async () => {
  await openSettings()
  const address = page.getByRole('textbox', { name: 'Proxy address' })
  const proxy = page.getByRole('switch', { name: 'Use a proxy' })
  await proxy.click()
  await expect.element(proxy).not.toBeChecked()
  await address.fill('SOCKS5://proxy.example.com')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Use an HTTP proxy')
  await address.fill('https://ada:secret@other.example.com')
  // Leaves the field, which saves, too.
  await proxy.click()
  await expect.element(proxy).toBeChecked()
  await expect.element(address).toHaveValue('https://other.example.com/')
  await page.getByRole('button', { name: 'Remove' }).click()
  await expect.element(page.getByText('A user name and a password are saved')).not.toBeInTheDocument()
})

test('old records go after a second press only, and a new age asks again', async () => {
  const brain = await openSettings()
  const cleaned: number[] = []
  brain.handle('runs.cleanup', ({ olderThanDays }) => {
    cleaned.push(olderThanDays)
    return { runs: 3, events: 0, executions: 0, sessionFiles: 1, resultFiles: 1 }
  })
  await expect.element(page.getByText('218 runs and 431 files, 83.9 MB')).toBeVisible()
  await page.getByRole('button', { name: 'Clean up' }).click()
  await expect.element(page.getByRole('button', { name: 'Delete them' })).toBeVisible()
  await page.getByRole('textbox', { name: 'Older than' }).fill('90')
  await page.getByRole('button', { name: 'Clean up' }).click()
  await page.getByRole('button', { name: 'Delete them' }).click()
  await expect.element(page.getByText('Removed 3 runs and 2 files, 0 MB')).toBeVisible()
  expect(cleaned).toEqual([90])
})
