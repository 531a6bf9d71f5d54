import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { Provider } from '#contract/providers/provider.ts'

import { showApp } from '../app/testApp.tsx'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a further service is connected without a change to the default model, and another one removed', async () => {
  const one = { group: 'common', auth: 'apiKey', modelCount: 1, configured: true, envDetected: false, available: true } as const
  let providers: Provider[] = [{ ...one, id: 'old', name: 'Old' }, { ...one, id: 'openai', name: 'Fresh', configured: false }]
  const defaultModel = { provider: 'old', id: 'model', thinkingLevel: 'off' } as const
  const cost = { input: null, output: null, cacheRead: null, cacheWrite: null }
  const { settings } = await showApp({ defaultModel }, (brain) => {
    const put = (change: (provider: Provider) => Provider) => {
      providers = providers.map(change)
      brain.emit('providers.changed', {})
      return { ok: true } as const
    }
    brain.handle('providers.list', () => providers)
    brain.handle('models.list', () =>
      providers.filter(({ configured }) => configured).map(({ id }) => ({ provider: id, id: 'model', name: `Model of ${id}`, contextWindow: 1, input: ['text'], cost, reasoning: false })))
    brain.handle('providers.test', () => ({ ok: true }))
    brain.handle('providers.setApiKey', ({ providerId }) => put((provider) => (provider.id === providerId ? { ...provider, configured: true } : provider)))
    brain.handle('providers.remove', ({ providerId }) => put((provider) => (provider.id === providerId ? { ...provider, configured: false } : provider)))
  })
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  await userEvent.keyboard('{Control>},{/Control}')
  await page.getByRole('button', { name: 'Models', exact: true }).click()
  const dialog = page.getByRole('dialog', { name: 'Models' })
  await dialog.getByRole('button', { name: 'Add' }).click()
  await dialog.getByRole('button', { name: 'Fresh' }).click()
  await userEvent.keyboard('secret{Enter}')
  await expect.element(page.getByRole('button', { name: 'Remove Fresh' })).toBeVisible()
  expect(settings().defaultModel).toEqual(defaultModel)

  await page.getByRole('button', { name: 'Remove Old' }).click()
  await page.getByRole('dialog', { name: 'Remove Old?' }).getByRole('button', { name: 'Remove', exact: true }).click()
  await expect.element(page.getByRole('button', { name: 'Remove Old' })).not.toBeInTheDocument()
  await expect.element(page.getByText('model (not available)')).toBeVisible()
})
