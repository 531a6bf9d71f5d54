import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../app/testApp.tsx'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a few words make a Bot, whose conversation opens', async () => {
  const rosa = { ...vesk, id: crypto.randomUUID(), name: 'Rosa', isMain: false }
  const made: unknown[] = []
  const cost = { input: null, output: null, cacheRead: null, cacheWrite: null }
  await showApp({ defaultModel: { provider: 'mine', id: 'model', thinkingLevel: 'high' } }, (brain) => {
    brain.handle('bots.list', () => (made.length > 1 ? [vesk, rosa] : [vesk]))
    brain.handle('models.list', () => [{ provider: 'mine', id: 'model', name: 'Model', contextWindow: 1, input: ['text'], cost, reasoning: true }])
    brain.handle('providers.list', () => [])
    brain.handle('bots.create', (fields) => {
      made.push(fields)
      if (fields.name === 'Vesk') throw new RpcError(RpcErrorCodes.botNameTaken, 'bot_name_taken')
      return rosa
    })
  })
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await userEvent.keyboard('{Control>}1{/Control}')
  await expect.element(page.getByRole('textbox', { name: 'What is it for?' })).toHaveFocus()
  const create = page.getByRole('button', { name: 'Create and start' })
  await expect.element(create).toBeDisabled()
  await userEvent.keyboard('  Knows all about roses ')
  await page.getByRole('textbox', { name: 'Name' }).fill('Vesk')
  await create.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Another Bot has this name.')
  await page.getByRole('textbox', { name: 'Name' }).fill(' ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Message Rosa' })).toBeVisible()
  const look = { avatarShape: expect.any(String), avatarColor: expect.any(String) }
  expect(made.at(-1)).toEqual({
    ...look, description: 'Knows all about roses', category: 'chat', model: { provider: 'mine', id: 'model' }, thinkingLevel: 'high',
  })
})
