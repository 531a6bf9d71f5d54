/*
 * Goes through the search settings in the whole app: a service with a key is picked, a malformed
 * key is refused, and a good one is stored. The handlers keep one configuration and log each write
 * in `calls`, which shows both that nothing was sent too early and that storing comes before
 * agreeing.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { SearchConfig } from '#contract/search/webSearch.ts'

import { showApp } from '../app/testApp.tsx'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a service with a key is stored once the key is there, and agreed to then', async () => {
  let config: SearchConfig | null = null
  const calls: unknown[] = []
  await showApp({}, (brain) => {
    brain.handle('models.list', () => [])
    brain.handle('providers.list', () => [])
    brain.handle('search.getConfig', () => config)
    brain.handle('search.setConfig', (choice) => {
      calls.push(choice)
      // The answer leaves out the key and says that nothing was agreed to yet, which makes the
      // hook send the agreement right after.
      return (config = choice.provider === 'searxng' ? { ...choice, configured: true, disclosed: false } : { provider: choice.provider, configured: true, disclosed: false })
    })
    brain.handle('search.disclose', (agreed) => {
      calls.push(agreed)
      // Remembered here because the hook asks for the configuration again after agreeing.
      config = config && { ...config, disclosed: true }
      return { ok: true }
    })
  })
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  await userEvent.keyboard('{Control>},{/Control}')
  await page.getByRole('button', { name: 'Models', exact: true }).click()
  await page.getByRole('combobox', { name: 'Search with' }).click()
  await page.getByRole('option', { name: 'Tavily' }).click()
  const key = page.getByLabelText('API key')
  await key.fill('!secret')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent('no key has')
  // Neither picking the service nor the refused key has written anything.
  expect(calls).toEqual([])
  await key.fill('secret')
  await userEvent.keyboard('{Enter}')
  // The field empties only after `save` has settled, which includes the agreement, so both writes
  // are in `calls` by the time they are compared.
  await expect.element(key).toHaveValue('')
  await expect.element(key).toHaveAttribute('placeholder', 'Saved. Enter another one to replace it.')
  expect(calls).toEqual([{ provider: 'tavily', apiKey: 'secret' }, { provider: 'tavily' }])
})
