/*
 * Checks how typed text becomes commands, and when the folder's command field saves, complains or
 * closes. The second test is one long sequence in which each step starts from the state that the
 * step before it left.
 */
import '../kit/base.css'

import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { FolderCommands } from './FolderCommands.tsx'
import { parseCommands } from './parseCommands.ts'

// Lines are trimmed and blank ones dropped. No command at all, four of them, or a tab inside one
// gives undefined.
test.for([
  ['a\r\n\n  b  ', ['a', 'b']],
  ['\n ', undefined],
  ['a\nb\nc\nd', undefined],
  ['a\tb', undefined],
] as const)('%j are the commands %j', ([text, commands]) => expect(parseCommands(text)).toEqual(commands))

test('commands are saved when the field is left, unless nothing changed, they are none, or the person cancels', async () => {
  const save = vi.fn<(commands: string[] | null) => Promise<void>>().mockResolvedValue()
  const id = '00000000-0000-4000-8000-000000000001'
  const checks = { botId: id, conversationId: id, folder: { name: 'site', path: '/site', home: false }, commands: ['npm test'] }
  await render(<GallerySettings><FolderCommands folder={checks} botName="Rosa" save={save} /></GallerySettings>)
  const edit = () => page.getByRole('button', { name: 'Edit' }).click()
  const field = page.getByRole('textbox')

  await edit()
  // The text is unchanged, so the field closes without a save.
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.element(field).not.toBeInTheDocument()
  await edit()
  await field.fill('npm run check')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await edit()
  await field.fill(' ')
  // Tab moves the focus away, which counts as leaving the field; blank text brings a message
  // instead of a save.
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('one to three commands')
  // Covers all three ways out above: unchanged, cancelled and blank.
  expect(save).not.toHaveBeenCalled()

  // Only the next save is refused; later ones succeed again.
  save.mockRejectedValueOnce(new Error('full'))
  await field.fill('npm run check')
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('not saved')
  // After a refused save the field stays open with the typed text, so the person can try again.
  await expect.element(field).toHaveValue('npm run check')
  await field.click()
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.element(field).not.toBeInTheDocument()
  // The refused save and the repeated one, both with the same single command.
  expect(save.mock.calls).toEqual([[['npm run check']], [['npm run check']]])
})
