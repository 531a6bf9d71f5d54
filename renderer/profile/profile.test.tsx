import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { Bot } from '#contract/bots/bot.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import { answerPermissions } from '../permissions/examplePermissions.ts'
import { answerBot } from './exampleBot.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

async function openPanel() {
  let bot: Bot = vesk
  let changes: unknown[] = []
  await showApp({}, (brain) => {
    const cost = { input: null, output: null, cacheRead: null, cacheWrite: null }
    const model = { provider: 'mine', contextWindow: 1, input: ['text' as const], cost, reasoning: false }
    ;({ changes } = answerPermissions(brain, vesk.id))
    answerBot(brain, vesk.id)
    brain.handle('bots.list', () => [bot])
    brain.handle('providers.list', () => [])
    brain.handle('models.list', () => [{ ...model, id: 'model', name: 'Model' }, { ...model, id: 'other', name: 'Other' }])
    brain.handle('bots.update', ({ botId: _botId, expectedNorms: _expectedNorms, ...change }) => {
      if (change.name === 'Rosa') throw new RpcError(RpcErrorCodes.botNameTaken, 'bot_name_taken')
      bot = { ...bot, ...change }
      return bot
    })
  })
  await page.getByRole('heading', { name: 'Vesk' }).getByRole('button').click()
  return { bot: () => bot, changes }
}

test('a taken name stays as it was typed, with its reason, and a free one shows everywhere', async () => {
  const { bot } = await openPanel()
  const name = page.getByRole('textbox', { name: 'Name' })
  await name.fill('Rosa')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('complementary').getByRole('alert')).toHaveTextContent('Another Bot is called “Rosa”.')
  await expect.element(name).toHaveValue('Rosa')
  await name.fill(' Rosalind ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('heading', { name: 'Rosalind' })).toBeVisible()
  await expect.element(name).toHaveValue('Rosalind')
  expect(bot().name).toBe('Rosalind')

  await page.getByRole('textbox', { name: 'Character' }).fill('Never mind')
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('textbox', { name: 'Character' })).toHaveValue('')
  await userEvent.keyboard('{Escape}')
  await expect.element(name).not.toBeInTheDocument()
  expect(bot().systemPrompt).toBe('')
})

test('a Bot has permissions of its own until it uses the default again', async () => {
  const { changes } = await openPanel()
  await page.getByRole('tab', { name: 'Permissions' }).click()
  // Of the person's secrets those that this Bot may have.
  await expect.element(page.getByText('SHOP_TOKEN')).toBeVisible()
  await expect.element(page.getByText('DATABASE_URL_OF_THE_WAREHOUSE_IN_THE_NORTH')).not.toBeInTheDocument()
  const commands = page.getByRole('group', { name: 'Run commands' })
  await expect.element(commands.getByRole('radio', { name: 'Never' })).toBeChecked()
  await page.getByRole('button', { name: 'Use default for Run commands' }).click()
  await expect.element(commands.getByRole('radio', { name: 'Ask' })).toBeChecked()
  expect(changes).toEqual([{ botId: vesk.id, levels: { run_command: null } }])
})

test('tidying begins once there is a command, and a limit out of range stays as typed', async () => {
  await openPanel()
  await page.getByRole('switch', { name: 'Tidy files' }).click()
  await expect.element(page.getByText('Tidying begins once there is a command')).toBeVisible()
  await page.getByRole('textbox', { name: 'Command', exact: true }).fill('prettier --write')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('The file’s path is added at the end')).toBeVisible()
  await expect.element(page.getByRole('switch', { name: 'Tidy files' })).toBeChecked()

  await page.getByRole('button', { name: 'What commands printed' }).click()
  const days = page.getByRole('textbox', { name: 'Keep for, days' })
  await days.fill('3651')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('complementary').getByRole('alert')).toHaveTextContent('from 1 to 3650')
  await days.fill('7')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Kept for 7 days, 200 MB at most')).toBeVisible()
})
