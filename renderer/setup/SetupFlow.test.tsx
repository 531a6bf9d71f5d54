import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp } from '../app/testApp.tsx'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('by keyboard alone, a refused key is named as such, and whoever comes back from the models finds what they entered', async () => {
  await showApp({ onboardingCompleted: false }, (brain) =>
    brain.handle('customProviders.fetchModels', ({ apiKey }) => {
      if (apiKey === 'wrong') throw new RpcError(RpcErrorCodes.internal, 'auth_failed')
      return { models: [{ id: 'small' }, { id: 'large' }] }
    }),
  )
  await page.getByRole('button', { name: 'Another service' }).click()
  await expect.element(page.getByLabelText('Address')).toHaveFocus()
  await userEvent.keyboard('https://models.example/v1{Tab}wrong{Enter}')
  const key = page.getByLabelText('API key')
  await expect.element(key).toHaveAccessibleDescription('The key was not accepted. Check it and try again.')
  await key.fill('right')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('radio', { name: 'small' })).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(page.getByRole('radio', { name: 'large' })).toBeChecked()

  await page.getByRole('button', { name: 'Back' }).click()
  await expect.element(page.getByLabelText('Address')).toHaveFocus()
  await expect.element(page.getByLabelText('Address')).toHaveValue('https://models.example/v1')
})
