/*
 * Runs the app in a browser against made-up handlers and makes Bots from a description, from a
 * role and from a file. Each test opens the dialog with the New button and a shortcut, meets a
 * refusal before it succeeds, and ends when the conversation with Rosa shows. The `bots.list`
 * handlers depend on what the creating handler has noted, so Rosa is listed only once she was
 * made.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { catalogIn } from '#builtin/catalog.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../app/testApp.tsx'

afterEach(() => {
  vi.unstubAllGlobals()
  // Keeps what one test stored from reaching the next.
  localStorage.clear()
})

test('a few words make a Bot, whose conversation opens', async () => {
  const rosa = { ...vesk, id: crypto.randomUUID(), name: 'Rosa', isMain: false }
  const made: unknown[] = []
  const cost = { input: null, output: null, cacheRead: null, cacheWrite: null }
  await showApp({ defaultModel: { provider: 'mine', id: 'model', thinkingLevel: 'high' } }, (brain) => {
    // The first request is the refused one, so Rosa is listed from the second on.
    brain.handle('bots.list', () => (made.length > 1 ? [vesk, rosa] : [vesk]))
    brain.handle('models.list', () => [{ provider: 'mine', id: 'model', name: 'Model', contextWindow: 1, input: ['text'], cost, reasoning: true }])
    brain.handle('providers.list', () => [])
    brain.handle('builtin.catalog', () => catalogIn('en'))
    brain.handle('bots.create', (fields) => {
      // Noted before the name is checked, so that the refused try counts too.
      made.push(fields)
      if (fields.name === 'Vesk') throw new RpcError(RpcErrorCodes.botNameTaken, 'bot_name_taken')
      return rosa
    })
  })
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await userEvent.keyboard('{Control>}1{/Control}')
  await page.getByRole('button', { name: 'Describe your own' }).click()
  await expect.element(page.getByRole('textbox', { name: 'What is it for?' })).toHaveFocus()
  const create = page.getByRole('button', { name: 'Create and start' })
  // Nothing is described yet, which is reason enough to keep the button disabled although a
  // default model is there.
  await expect.element(create).toBeDisabled()
  // The spaces at both ends are there to be trimmed: the description expected below has none.
  await userEvent.keyboard('  Knows all about roses ')
  await page.getByRole('textbox', { name: 'Name' }).fill('Vesk')
  await create.click()
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent('Another Bot has this name.')
  // A blank name counts as none. The fields expected below have no `name`, and `toEqual` treats an
  // undefined one as missing.
  await page.getByRole('textbox', { name: 'Name' }).fill(' ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Message Rosa' })).toBeVisible()
  const look = { avatarShape: expect.any(String), avatarColor: expect.any(String) }
  // Model and thinking level weren't touched in the form, so they have to come from the default
  // model in the settings.
  expect(made.at(-1)).toEqual({
    ...look, description: 'Knows all about roses', category: 'chat', model: { provider: 'mine', id: 'model' }, thinkingLevel: 'high',
  })
})

test('a role is found by a word and makes a Bot under a name that is free', async () => {
  const rosa = { ...vesk, id: crypto.randomUUID(), name: 'Rosa', isMain: false }
  const asked: unknown[] = []
  await showApp({}, (brain) => {
    // As above, two requests mean that the one after the refusal went through.
    brain.handle('bots.list', () => (asked.length > 1 ? [vesk, rosa] : [vesk]))
    brain.handle('models.list', () => [])
    brain.handle('providers.list', () => [])
    brain.handle('builtin.catalog', () => catalogIn('en'))
    brain.handle('builtin.createBot', (wishes) => {
      asked.push(wishes)
      if (wishes.name === 'Vesk') throw new RpcError(RpcErrorCodes.botNameTaken, 'bot_name_taken')
      return { bot: rosa }
    })
  })
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await userEvent.keyboard('{Control>}1{/Control}')
  await expect.element(page.getByRole('searchbox', { name: 'Search roles' })).toHaveFocus()
  await page.getByRole('button', { name: 'Software', exact: true }).click()
  // Editor belongs to another category, so choosing Software takes it off the shelf.
  await expect.element(page.getByRole('button', { name: /^Editor/ })).not.toBeInTheDocument()
  // The search reaches past the chosen category: Editor is found although Software was pressed
  // before.
  await page.getByRole('searchbox', { name: 'Search roles' }).fill('edit')
  await page.getByRole('button', { name: /^Editor/ }).click()

  const name = page.getByRole('textbox', { name: 'Name' })
  await expect.element(name).toHaveValue('Editor')
  await name.fill('Vesk')
  await userEvent.keyboard('{Enter}')
  // Read as the field's description, which proves that the message is tied to the field and not
  // just shown somewhere.
  await expect.element(name).toHaveAccessibleDescription('Another Bot is called “Vesk”.')
  await name.fill(' Editor ')
  // Typing alone clears the error, before anything is sent again.
  await expect.element(name).toHaveAccessibleDescription('')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Message Rosa' })).toBeVisible()
  // ` Editor ` is the role's own name once trimmed, so the second request leaves the name out, as
  // it does the empty extra text.
  expect(asked).toEqual([{ roleId: 'editor', name: 'Vesk' }, { roleId: 'editor' }])
})

test('Bots from a file are read before they are made, and the first one’s conversation opens', async () => {
  const rosa = { ...vesk, id: crypto.randomUUID(), name: 'Rosa', isMain: false }
  const previewId = crypto.randomUUID()
  const look = { avatarShape: 'blob', avatarColor: 'pink', avatarEyes: 'dot' }
  const bot = { ...look, name: 'Rosa', description: 'Roses', systemPrompt: 'Knows roses', norms: '', permissions: { web: 'never' as const }, leftOut: 2 }
  // One answer for each press of the button: nothing picked, a file that is refused, and a file
  // that can be read.
  const answers = [null, new RpcError(RpcErrorCodes.invalidParams, 'team_unsafe'), { previewId, expiresAt: vesk.createdAt, groups: [], bots: [bot] }]
  let isMade = false
  await showApp({}, (brain) => {
    brain.handle('bots.list', () => (isMade ? [vesk, rosa] : [vesk]))
    brain.handle('models.list', () => [])
    brain.handle('providers.list', () => [])
    brain.handle('builtin.catalog', () => catalogIn('en'))
    brain.handle('teams.pickFile', () => {
      // Takes the next answer off the list; if it ran out, a press would get null.
      const answer = answers.shift() ?? null
      if (answer instanceof RpcError) throw answer
      return answer
    })
    brain.handle('teams.import', (asked) => {
      // Rosa is listed only if the import names the very preview that was shown.
      isMade = asked.previewId === previewId
      return { botIds: [rosa.id], groupIds: [] }
    })
  })
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await userEvent.keyboard('{Control>}1{/Control}')
  const open = page.getByRole('button', { name: 'Open a file' })
  await open.click()
  // The first press got null, which leaves the button ready for another; this one gets the
  // refusal.
  await open.click()
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent('No Bots can be made from this file.')
  await open.click()
  // The permission and the count of skills have to be there to read before the button that creates
  // is pressed.
  await expect.element(page.getByRole('dialog').getByText('Use the web: Never')).toBeVisible()
  await expect.element(page.getByText('2 skills in the file')).toBeVisible()
  await page.getByRole('button', { name: 'Create and start' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Message Rosa' })).toBeVisible()
})
