/*
 * Tests the Bot panel in a real browser page, with the app talking to handlers that keep their
 * state in memory. `openPanel` starts the app, registers the handlers and opens the panel by its
 * heading. The tests then work through roles and visible texts, and compare what is shown with
 * what the handlers received. Waiting is left to `expect.element`, which retries, so plain
 * `expect` comes only after something visible has settled.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { catalogIn } from '#builtin/catalog.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { BuiltinUpdatePreview } from '#contract/builtin/update.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { showApp, vesk } from '../app/testApp.tsx'
import { answerPermissions } from '../permissions/examplePermissions.ts'
import { answerBot } from './exampleBot.ts'

// What one test leaves in `localStorage` or stubs globally would otherwise reach the next one.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/**
 * `own` overrides fields of the standard Bot, and `prepare` registers further handlers for a
 * single test.
 */
async function openPanel(own: Partial<Bot> = {}, prepare: (brain: BrainPeer) => void = () => {}) {
  let bot: Bot = { ...vesk, ...own }
  let changes: unknown[] = []
  await showApp({}, (brain) => {
    const cost = { input: null, output: null, cacheRead: null, cacheWrite: null }
    const model = { provider: 'mine', contextWindow: 1, input: ['text' as const], cost, reasoning: false }
    ;({ changes } = answerPermissions(brain, vesk.id))
    answerBot(brain, vesk.id)
    // Reads the variable at each call, so a list requested after an update contains the changed
    // Bot.
    brain.handle('bots.list', () => [bot])
    brain.handle('providers.list', () => [])
    brain.handle('models.list', () => [{ ...model, id: 'model', name: 'Model' }, { ...model, id: 'other', name: 'Other' }])
    brain.handle('bots.update', ({ botId: _botId, expectedNorms: _expectedNorms, ...change }) => {
      // Stands for a name that another Bot has. Throwing before the assignment leaves the stored
      // Bot unchanged.
      if (change.name === 'Rosa') throw new RpcError(RpcErrorCodes.botNameTaken, 'bot_name_taken')
      bot = { ...bot, ...change }
      return bot
    })
    // Runs after the common handlers are registered and still inside the setup callback, so a
    // test's own answers are in place before the panel is opened.
    prepare(brain)
  })
  await page.getByRole('heading', { name: 'Vesk' }).getByRole('button').click()
  // `bot` is a function because the variable is replaced on each update; a plain value would stay
  // the Bot from before the test's edits. `changes` can be returned directly, as it is the array
  // that `answerPermissions` supplied.
  return { bot: () => bot, changes }
}

test('a taken name stays as it was typed, with its reason, and a free one shows everywhere', async () => {
  const { bot } = await openPanel()
  const name = page.getByRole('textbox', { name: 'Name' })
  await name.fill('Rosa')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('complementary').getByRole('alert')).toHaveTextContent('Another Bot is called “Rosa”.')
  await expect.element(name).toHaveValue('Rosa')
  // The spaces around the name check that it is trimmed: the field, the heading and the stored Bot
  // all have to show `Rosalind`.
  await name.fill(' Rosalind ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('heading', { name: 'Rosalind' })).toBeVisible()
  await expect.element(name).toHaveValue('Rosalind')
  expect(bot().name).toBe('Rosalind')

  await page.getByRole('textbox', { name: 'Character' }).fill('Never mind')
  // The first Escape only takes back the unsaved text and must leave the panel open. With nothing
  // left to take back, the second one closes it.
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('textbox', { name: 'Character' })).toHaveValue('')
  await userEvent.keyboard('{Escape}')
  await expect.element(name).not.toBeInTheDocument()
  // Neither Escape nor closing the panel may have saved the discarded text.
  expect(bot().systemPrompt).toBe('')
})

test('a Bot has permissions of its own until it uses the default again', async () => {
  const { changes } = await openPanel()
  await page.getByRole('tab', { name: 'Access' }).click()
  // Of the person's secrets those that this Bot may have.
  await expect.element(page.getByText('SHOP_TOKEN')).toBeVisible()
  await expect.element(page.getByText('DATABASE_URL_OF_THE_WAREHOUSE_IN_THE_NORTH')).not.toBeInTheDocument()
  const commands = page.getByRole('group', { name: 'Run commands' })
  await expect.element(commands.getByRole('radio', { name: 'Never' })).toBeChecked()
  // Going back to the default sends null for that category rather than a copy of the default
  // level, as the last expectation checks. The radio then moves from Never to Ask.
  await page.getByRole('button', { name: 'Use default for Run commands' }).click()
  await expect.element(commands.getByRole('radio', { name: 'Ask' })).toBeChecked()
  expect(changes).toEqual([{ botId: vesk.id, levels: { run_command: null } }])
})

test('tidying begins once there is a command, and a limit out of range stays as typed', async () => {
  await openPanel()
  // The example config starts without a command, so this click stores nothing yet and only brings
  // up the field with its hint.
  await page.getByRole('switch', { name: 'Tidy files' }).click()
  await expect.element(page.getByText('Tidying begins once there is a command')).toBeVisible()
  await page.getByRole('textbox', { name: 'Command', exact: true }).fill('prettier --write')
  await userEvent.keyboard('{Enter}')
  // The hint changes once the command is stored. The switch has to stay checked, now because of
  // the stored value and no longer because it was waiting.
  await expect.element(page.getByText('The file’s path is added at the end')).toBeVisible()
  await expect.element(page.getByRole('switch', { name: 'Tidy files' })).toBeChecked()

  await page.getByRole('button', { name: 'What commands printed' }).click()
  const days = page.getByRole('textbox', { name: 'Keep for, days' })
  // One above the highest allowed value, 3650, so the range message has to appear.
  await days.fill('3651')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('complementary').getByRole('alert')).toHaveTextContent('from 1 to 3650')
  await days.fill('7')
  await userEvent.keyboard('{Enter}')
  // The 200 MB was never entered: it is the standard value, which must survive a change of the
  // days alone.
  await expect.element(page.getByText('Kept for 7 days, 200 MB at most')).toBeVisible()
})

test('what waits of a newer role is taken over as it was shown, and norms only while they are those that were compared', async () => {
  // The role is taken from the real catalog, so the norms compared at the end are the ones the
  // panel offers.
  const role = catalogIn('en').roles.find(({ id }) => id === 'tutor')!
  const update: BuiltinUpdatePreview = {
    state: 'available', restorable: false, sourceId: role.id, name: role.name, fromVersion: 1, toVersion: 2, dismissed: false, revision: '0123456789abcdef',
    changes: [{ item: 'permission', action: 'update', category: 'web', from: 'never', to: 'ask' }], kept: [{ item: 'norms', action: 'keep', reason: 'changed' }],
  }
  const asked: unknown[] = []
  const { bot } = await openPanel({ norms: 'Mine', role: { id: role.id, version: 1 } }, (brain) => {
    brain.handle('builtin.catalog', () => catalogIn('en'))
    // Once an update was applied there is none left to preview, so the answer turns to null.
    brain.handle('builtin.update.preview', () => (asked.length > 0 ? null : update))
    brain.handle('builtin.update.apply', (answer) => {
      asked.push(answer)
      return { ok: true }
    })
  })
  await page.getByRole('button', { name: 'Look at it' }).click()
  await expect.element(page.getByText('Use the web: Never → Ask')).toBeVisible()
  await page.getByRole('button', { name: 'Take it over' }).click()
  await expect.element(page.getByRole('status').filter({ hasText: 'Taken over.' })).toBeVisible()
  // The version and revision sent back must be those of the preview, which ties the answer to what
  // the person was shown.
  expect(asked).toEqual([{ botId: vesk.id, toVersion: 2, revision: update.revision }])

  await page.getByRole('button', { name: 'Compare with its role' }).click()
  const norms = page.getByRole('textbox', { name: 'Working norms' })
  await norms.fill('Mine too')
  // Enter is pressed with Control here, as it is for saving a text of several lines.
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  // The norms have changed since the comparison was opened, so it no longer describes what would
  // be replaced. Closing it and comparing again makes the button usable.
  await expect.element(page.getByRole('button', { name: 'Use these' })).toBeDisabled()
  await page.getByRole('button', { name: 'Keep what is there' }).click()
  await page.getByRole('button', { name: 'Compare with its role' }).click()
  await page.getByRole('button', { name: 'Use these' }).click()
  await expect.element(norms).toHaveValue(role.norms)
  // Checks the stored Bot as well as the field, since the field alone could be showing text that
  // was never saved.
  expect(bot().norms).toBe(role.norms)
})
