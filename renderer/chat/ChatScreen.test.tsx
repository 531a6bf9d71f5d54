import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'

import { showApp } from '../shell/testApp.tsx'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a conversation that could not be read is read again when the person asks', async () => {
  const { brain } = await showApp({}, (starting) => starting.handle('chat.history', () => Promise.reject(new Error('disk'))))
  await expect.element(page.getByRole('alert')).toHaveTextContent('This conversation could not be read.')
  brain.handle('chat.history', () => [])
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(page.getByRole('heading', { name: 'What would you like to do?' })).toBeVisible()
})
