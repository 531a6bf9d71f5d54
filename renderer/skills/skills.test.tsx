/*
 * Goes through the skill screens of the whole application in a browser, with answerSkills replying
 * in place of the real other side. Each test starts with openSkills, acts by roles and names as a
 * person would, and checks what is then on the screen. The tests of writing and of changing also
 * look at the last call that was made.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { showApp, vesk } from '../app/testApp.tsx'
import { answerSkills } from './exampleSkills.ts'

// Keeps a test from starting with the globals or stored settings that another one left.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/**
 * Returns the list in which answerSkills notes the calls. It goes on growing after this returns,
 * so a test can read its last entry later on.
 */
async function openSkills() {
  // Replaced inside the callback, so it may be returned only after showApp has been awaited.
  let calls: ReturnType<typeof answerSkills>['calls'] = []
  await showApp({}, (brain) => {
    ;({ calls } = answerSkills(brain, vesk.id))
  })
  await page.getByRole('heading', { name: 'Vesk' }).getByRole('button').click()
  await page.getByRole('tab', { name: 'Learned' }).click()
  return calls
}
/**
 * Needs the Learned tab to be open, as the Add button is looked for there.
 */
const choose = async (item: string) => {
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('menuitem', { name: item }).click()
}

test('a skill is written as a form or as its file, and nothing typed is lost by leaving in passing', async () => {
  const calls = await openSkills()
  await choose('Write a skill')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('textbox', { name: 'Name' }).fill('Weekly report')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect.element(dialog.getByText('Enter the instructions.')).toBeVisible()
  // Escape with something typed must keep the dialog and say so; the next steps go on in the same
  // one.
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog.getByText('This isn’t saved yet.')).toBeVisible()

  await dialog.getByRole('textbox', { name: 'When to use it' }).fill('Each Friday')
  await dialog.getByRole('textbox', { name: 'How it is done' }).fill('Count the roses.')
  // The examples already hold a Weekly report, so this complete form is still refused, now for its
  // name.
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect.element(dialog.getByText('There is a skill of this name.')).toBeVisible()
  await dialog.getByRole('button', { name: 'Edit as SKILL.md' }).click()
  const text = dialog.getByRole('textbox', { name: 'Text of SKILL.md' })
  // The name comes from the head of the file and the body from what follows it, which also gets
  // past the name that was taken.
  await text.fill('---\nname: Rose count\ndescription: Each Friday\n---\n\nCount them.')
  await dialog.getByRole('button', { name: 'Save' }).click()
  // Waiting for the switch first makes sure that the skill was created before the calls are looked
  // at.
  await expect.element(page.getByRole('switch', { name: 'Use Rose count' })).toBeChecked()
  expect(calls.at(-1)).toMatchObject({ method: 'create', params: { botId: vesk.id, document: { name: 'Rose count', body: 'Count them.' } } })
})

test('a skill is read, changed with its files, and deleted after a question', async () => {
  const calls = await openSkills()
  await page.getByRole('button', { name: /^Weekly report/ }).click()
  await expect.element(page.getByText('Use template.md as it stands.')).toBeVisible()
  await page.getByRole('button', { name: 'Edit' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: /^template\.md/ }).click()
  const file = dialog.getByRole('textbox', { name: 'Text of template.md' })
  await expect.element(file).toHaveValue('Text of template.md')
  await file.fill('Dear gardener')
  await dialog.getByRole('button', { name: /^rose\.png/ }).click()
  await dialog.getByRole('button', { name: 'Remove this file' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  // toMatchObject wants arrays of equal length, so this also shows that no untouched file is sent
  // along. The removal stands first although it was done last.
  expect(calls.at(-1)).toMatchObject({ method: 'update', params: { files: [{ path: 'pictures/rose.png', remove: true }, { path: 'template.md', text: 'Dear gardener' }] } })

  await page.getByRole('button', { name: 'Delete' }).click()
  // Looked for inside the dialog, because the button that opened the question has the same name.
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.element(page.getByRole('button', { name: /^Weekly report/ })).not.toBeInTheDocument()
  // Letters must still be there, or an emptied list would pass as well.
  await expect.element(page.getByRole('button', { name: /^Letters/ })).toBeVisible()
})

test('a stranger’s skill is read before the Bot gets it', async () => {
  await openSkills()
  await choose('Import from a folder')
  const dialog = page.getByRole('dialog', { name: 'Import Pruning in autumn' })
  await expect.element(dialog.getByText('Look at the shoot')).toBeVisible()
  // The row shows only the last part of the path, followed by the script mark and the size, so the
  // pattern fixes just the beginning. The text is then asked for by the full path.
  await dialog.getByRole('button', { name: /^prune\.sh/ }).click()
  await expect.element(dialog.getByText('Text of scripts/prune.sh')).toBeVisible()
  // Reading alone must not add the skill; its switch comes only after Import.
  await expect.element(page.getByRole('switch', { name: 'Use Pruning in autumn' })).not.toBeInTheDocument()
  await dialog.getByRole('button', { name: 'Import' }).click()
  await expect.element(page.getByRole('switch', { name: 'Use Pruning in autumn' })).toBeChecked()
})
