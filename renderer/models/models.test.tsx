/*
 * Runs the whole app in a browser against handlers that keep their data in local variables. One
 * test connects and removes providers with a key, the other enters a custom provider by hand,
 * saves it and changes its address. Handlers that change data emit providers.changed, and later
 * list calls answer from the changed data. Much of the typing goes to whatever has the focus, so
 * the tests also check where the focus lands.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { CustomModelCapabilities, CustomProvider } from '#contract/providers/customProvider.ts'
import type { Provider } from '#contract/providers/provider.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp } from '../app/testApp.tsx'

// Globals and localStorage are shared by the tests in this page, so what one leaves behind could
// alter the next.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a further service is connected without a change to the default model, and another one removed', async () => {
  const one = { group: 'common', auth: 'apiKey', modelCount: 1, configured: true, envDetected: false, available: true } as const
  // Replaced as a whole by put. "Old" starts connected and "Fresh" doesn't.
  let providers: Provider[] = [{ ...one, id: 'old', name: 'Old' }, { ...one, id: 'openai', name: 'Fresh', configured: false }]
  const defaultModel = { provider: 'old', id: 'model', thinkingLevel: 'off' } as const
  const cost = { input: null, output: null, cacheRead: null, cacheWrite: null }
  const { settings } = await showApp({ defaultModel }, (brain) => {
    // Applies the change before emitting, so a list call caused by the event already sees the new
    // state.
    const put = (change: (provider: Provider) => Provider) => {
      providers = providers.map(change)
      brain.emit('providers.changed', {})
      return { ok: true } as const
    }
    brain.handle('providers.list', () => providers)
    // Models follow from the configured providers, so connecting or removing one changes this list
    // without further steps.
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
  // No field is clicked first: the key field must have the focus by itself, and Enter must submit
  // it.
  await userEvent.keyboard('secret{Enter}')
  await expect.element(dialog.getByRole('status')).toHaveTextContent('It works')
  await dialog.getByRole('button', { name: 'Model settings' }).click()
  await expect.element(dialog.getByRole('button', { name: 'Fresh' })).toBeVisible()
  // Connecting a second provider must leave the choice of the first one's model alone.
  expect(settings().defaultModel).toEqual(defaultModel)

  await dialog.getByRole('button', { name: 'Old' }).click()
  await dialog.getByRole('button', { name: 'Remove' }).click()
  await page.getByRole('dialog', { name: 'Remove Old?' }).getByRole('button', { name: 'Remove', exact: true }).click()
  // The default model still points to the removed provider, and the screen has to say so instead
  // of quietly choosing another.
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('Old isn’t connected')
  await dialog.getByRole('button', { name: 'Connect' }).click()
  await expect.element(dialog.getByLabelText('API key')).toHaveFocus()
})

test('a service of one’s own is entered by keyboard, and a saved key stays with the address that it was given for', async () => {
  // Collects each upsert, so the test can check both the content and the number of saves. The last
  // entry acts as the stored provider.
  const saved: CustomProvider[] = []
  const capabilities: CustomModelCapabilities = { contextWindow: 8192, maxTokens: 4096, input: ['text'], reasoning: false, thinkingLevels: ['off'] }
  const cost = { input: null, output: null, cacheRead: null, cacheWrite: null }
  await showApp({}, (brain) => {
    // slice(-1) gives an empty list before the first save and the latest record afterwards.
    brain.handle('providers.list', () =>
      saved.slice(-1).map(({ id = '', name, baseUrl }) => ({ id, name, baseUrl, group: 'local', auth: 'custom', modelCount: 1, configured: true, envDetected: false, available: true })))
    brain.handle('models.list', () => saved.slice(-1).map(({ id = '' }) => ({ provider: id, id: 'm', name: 'm', contextWindow: 1, input: ['text'], cost, reasoning: false })))
    // Serves both the button that asks for models and the trial of a new key during a save.
    brain.handle('customProviders.fetchModels', ({ apiKey }) => {
      if (apiKey === 'wrong') throw new RpcError(RpcErrorCodes.internal, 'auth_failed')
      return { models: [{ id: 'm' }] }
    })
    brain.handle('customProviders.resolveModels', ({ models }) => ({
      models: models.map((model) => ({ ...model, capabilities })),
    }))
    brain.handle('customProviders.upsert', (provider) => {
      saved.push(provider)
      brain.emit('providers.changed', {})
      return { id: provider.id ?? '' }
    })
    // Like the form expects, the key itself is left out and of the headers just the names come
    // back. It needs an earlier save, as saved.at(-1) is undefined before one.
    brain.handle('customProviders.get', () => {
      const { apiKey: _, headers = {}, id = '', ...provider } = saved.at(-1)!
      return { ...provider, id, hasApiKey: true, headerNames: Object.keys(headers) }
    })
    brain.handle('providers.test', () => ({ ok: true }))
  })
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  await userEvent.keyboard('{Control>},{/Control}')
  const dialog = page.getByRole('dialog', { name: 'Models' })
  await page.getByRole('button', { name: 'Models', exact: true }).click()
  await dialog.getByRole('button', { name: 'Add' }).click()
  await userEvent.keyboard('another')
  await dialog.getByRole('button', { name: 'Another address' }).click()
  // Goes into the name field, which takes the focus when nothing is saved yet.
  await userEvent.keyboard('Mine')
  await dialog.getByLabelText('Address').fill('https://models.example.com/v1/')
  const key = dialog.getByLabelText('API key')
  await key.fill('wrong')
  await dialog.getByRole('button', { name: 'Add a header' }).click()
  // The new row's name field has the focus, and Tab leads on to its value.
  await userEvent.keyboard('x-team{Tab}blue')
  await dialog.getByRole('button', { name: 'Ask the service' }).click()
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('The key was not accepted')
  await key.fill('right')
  // Added before the service is asked again, to show that a model it doesn't list survives the
  // merge.
  await dialog.getByLabelText('Model name').fill('unlisted')
  await userEvent.keyboard('{Enter}')
  await dialog.getByRole('button', { name: 'Ask the service' }).click()
  // The accessible name holds the id and the looked-up context window, 8192 formatted as 8,192.
  // The click therefore waits for the delayed lookup, and the leading m rules out the row
  // "unlisted".
  await dialog.getByRole('button', { name: /^m.*8,192 context/ }).click()
  await dialog.getByLabelText('Tokens it can read').fill('16000')
  // Enter has to come from the connection form here; in the model name field it would add a model.
  await key.click()
  await userEvent.keyboard('{Enter}')
  await expect.element(dialog.getByRole('status')).toHaveTextContent('It works')
  // A single entry shows that the refused key was never saved. The slash at the end of the address
  // is gone, the offered model precedes the typed one, and 16000 is stored as a number. The known
  // 4096 for maxTokens is absent, because hints aren't saved.
  expect(saved).toEqual([{
    id: expect.stringMatching(/^custom-/), name: 'Mine', api: 'openai-completions', baseUrl: 'https://models.example.com/v1', apiKey: 'right', headers: { 'x-team': 'blue' }, models: [{ id: 'm', contextWindow: 16_000 }, { id: 'unlisted' }],
  }])
  await expect.element(key).toHaveAccessibleDescription('A key is saved. Leave this empty to keep it.')
  // Another host means another origin, so the note on the key changes while typing, before
  // anything is saved.
  await dialog.getByLabelText('Address').fill('https://elsewhere.example.com/v1')
  await expect.element(key).toHaveAccessibleDescription(/belongs to the old address/)
})
