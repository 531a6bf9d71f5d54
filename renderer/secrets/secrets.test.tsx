/*
 * Walks through the settings in the running test app, from adding a secret to adding an account.
 * The steps build on each other: MAIL_KEY is made first, then edited without its value, then used
 * for a deletion that fails.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import { answerPermissions } from '../permissions/examplePermissions.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a secret is added under a name that commands can have, changed without its value, and deleted', async () => {
  const { brain } = await showApp({}, (answering) => void answerPermissions(answering, vesk.id))
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  await userEvent.keyboard('{Control>},{/Control}')
  await page.getByRole('button', { name: 'Permissions' }).click()

  await page.getByRole('button', { name: 'Add a secret' }).click()
  // A locator is looked up anew at each use, so this one also serves the later dialogs.
  const save = page.getByRole('button', { name: 'Save' })
  // The field turns this into LD_PRELOAD, which has a valid form and is refused as reserved.
  await page.getByRole('textbox', { name: 'Name' }).fill('ld preload')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Programs need this name')
  // Becomes MAIL_KEY, a good name, so only the missing value still holds the save back.
  await page.getByRole('textbox', { name: 'Name' }).fill('mail-key')
  await expect.element(save).toBeDisabled()
  // The form asks only that a value is not empty, so this refusal comes from the call.
  await page.getByLabelText('Value').fill('!x')
  await save.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('A value has no line breaks')
  await page.getByLabelText('Value').fill('correct-horse')
  // With no Bot chosen yet the secret would be for nobody, which disables saving.
  await page.getByText('Only some').click()
  await expect.element(save).toBeDisabled()
  await page.getByRole('checkbox', { name: 'Vesk' }).click()
  await save.click()
  const edit = page.getByRole('button', { name: 'Edit MAIL_KEY' })
  await expect.element(edit).toBeVisible()
  await expect.element(page.getByText('Vesk · Never used')).toBeVisible()

  // The value field stays empty here; saving works because the secret already has one.
  await edit.click()
  await page.getByRole('textbox', { name: 'What it is for' }).fill('Sends mail')
  await save.click()
  await expect.element(page.getByText('Sends mail · Vesk · Never used')).toBeVisible()

  await page.getByRole('button', { name: 'Delete MAIL_KEY' }).click()
  // Replaced while the confirmation is open, so the next press meets a stale revision.
  brain.handle('secrets.delete', () => {
    throw new RpcError(RpcErrorCodes.secretStale, 'secret_stale')
  })
  // Exact, because 'Delete' would also match the row's 'Delete MAIL_KEY'.
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('changed elsewhere')
  await page.getByRole('button', { name: 'Cancel' }).click()

  await page.getByRole('button', { name: 'Add an account' }).click()
  await page.getByRole('textbox', { name: 'Site' }).last().fill('mail.example.com')
  await page.getByRole('textbox', { name: 'User name' }).fill('ada')
  await expect.element(save).toBeDisabled()
  await page.getByLabelText('Password').fill('correct-horse')
  await save.click()
  await expect.element(page.getByText('mail.example.com · Vesk')).toBeVisible()
})
