/*
 * Runs both ways to a new group through the whole app in a browser, with handlers that play the
 * backend. Both tests use the keyboard from the open menu on, so they also check that the focus
 * lands where the next key press needs it. The list handlers answer differently once the creation
 * was called, which lets the new group turn up only after it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { catalogIn } from '#builtin/catalog.ts'
import type { NewGroup } from '#contract/groups/group.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import { exampleGroup, exampleMembers } from '../groups/exampleGroup.ts'
import { playGroup } from '../groups/playGroup.ts'

afterEach(() => {
  // Clears what a test leaves in the browser, so that the next one doesn't start with it.
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a group is put together by keyboard alone, and opens', async () => {
  // Making the Painter an image Bot leaves Anna as the only possible coordinator in the group
  // below.
  const [rosa, anna, painter] = exampleMembers('Rosa', 'Anna', 'Painter').map((bot) => (bot.name === 'Painter' ? { ...bot, category: 'image' as const } : bot))
  const created = vi.fn<(group: NewGroup) => void>()
  const made = exampleGroup([painter!, anna!], { name: 'Posters', coordinatorBotId: anna!.id })
  await showApp({}, (brain) => {
    playGroup(brain, { group: made, members: [vesk, rosa!, anna!, painter!], messages: [] })
    // The mock doubles as a switch: without a recorded call the list is empty, afterwards it holds
    // the group.
    brain.handle('groups.list', () => (created.mock.calls.length > 0 ? [made] : []))
    brain.handle('sidebar.list', () => ({ entries: [], groups: [] }))
    brain.handle('builtin.catalog', () => catalogIn('en'))
    brain.handle('groups.create', (group) => {
      created(group)
      return made
    })
  })
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(page.getByRole('combobox', { name: 'Search Bots' })).toHaveFocus()
  // The query matches regardless of case, and Painter is the only name with "paint" in it, so
  // Enter picks it without an arrow key.
  await userEvent.keyboard('paint{Enter}')
  // An image Bot can't coordinate, and one Bot is no group.
  await expect.element(page.getByRole('button', { name: 'Create the group' })).toBeDisabled()
  // Each pick empties the field, so Backspace takes out the last member instead of a letter:
  // Painter, then Painter and Rosa, then Painter, and finally Painter and Anna.
  await userEvent.keyboard('rosa{Enter}{Backspace}anna{Enter}')
  // One Tab is enough: the remove buttons are out of the tab order, and with a single candidate no
  // radio buttons come in between. Enter in the name field submits the form.
  await userEvent.keyboard('{Tab}Posters{Enter}')
  // The ids are expected in the order of choosing. Anna coordinates although nobody said so, being
  // the only one who can.
  await expect.poll(() => created.mock.calls).toMatchObject([[{ name: 'Posters', botIds: [painter!.id, anna!.id], coordinatorBotId: anna!.id }]])
  await expect.element(page.getByRole('textbox', { name: 'Message Posters' })).toBeVisible()
})

test('whoever has a single Bot takes a group that comes with its members', async () => {
  const [developer, reviewer] = exampleMembers('Developer', 'Reviewer')
  const made = exampleGroup([developer!, reviewer!], { name: 'Software team' })
  const created = vi.fn<(selection: { groups: string[]; reuseExisting: boolean }) => void>()
  await showApp({}, (brain) => {
    playGroup(brain, { group: made, members: [], messages: [] })
    // Until the creation there is just one Bot, and this is what makes the dialog offer ready
    // groups alone.
    brain.handle('bots.list', () => (created.mock.calls.length > 0 ? [vesk, developer!, reviewer!] : [vesk]))
    brain.handle('groups.list', () => (created.mock.calls.length > 0 ? [made] : []))
    brain.handle('sidebar.list', () => ({ entries: [], groups: [] }))
    brain.handle('builtin.catalog', () => catalogIn('en'))
    // The reviewer is planned as an existing Bot under another name, so the preview has to show
    // Rosa and not Reviewer.
    brain.handle('builtin.plan', ({ groups }) => ({
      groups: catalogIn('en').groups.filter(({ id }) => groups.includes(id)).map(({ id, name, coordinator, members, announcement }) => ({ templateId: id, name, coordinator, members, announcement })),
      bots: [{ roleId: 'software-developer', name: 'Developer' }, { roleId: 'code-reviewer', name: 'Reviewer', existingBotId: reviewer!.id, existingBotName: 'Rosa' }],
      counts: { groups: 1, newBots: 1, maxGroups: 3, maxBots: 10 },
    }))
    brain.handle('builtin.create', (selection) => {
      created(selection)
      // Matches the plan: one Bot is made, the other one reused.
      return { botIds: [developer!.id], groupIds: [made.id], reusedBotIds: [reviewer!.id] }
    })
  })
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  // Without a form below, the first ready group has the focus, so the next Enter chooses it and
  // brings up the preview.
  await expect.element(page.getByRole('button', { name: 'Software team' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('dialog', { name: 'Software team' }).getByText('Rosa')).toBeVisible()
  // The preview's create button takes the focus when it appears, so Enter alone confirms.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Message Software team' })).toBeVisible()
  // Only the id of the group is sent along with the wish to reuse Bots; the members aren't part of
  // the selection.
  expect(created.mock.calls).toMatchObject([[{ groups: ['software-team'], reuseExisting: true }]])
})
