import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { NewGroup } from '#contract/groups/group.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import { exampleGroup, exampleMembers } from '../groups/exampleGroup.ts'
import { playGroup } from '../groups/playGroup.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a group is put together by keyboard alone, and opens', async () => {
  const [rosa, anna, painter] = exampleMembers('Rosa', 'Anna', 'Painter').map((bot) => (bot.name === 'Painter' ? { ...bot, category: 'image' as const } : bot))
  const created = vi.fn<(group: NewGroup) => void>()
  const made = exampleGroup([painter!, anna!], { name: 'Posters', coordinatorBotId: anna!.id })
  await showApp({}, (brain) => {
    playGroup(brain, { group: made, members: [vesk, rosa!, anna!, painter!], messages: [] })
    brain.handle('groups.list', () => (created.mock.calls.length > 0 ? [made] : []))
    brain.handle('sidebar.list', () => ({ entries: [], groups: [] }))
    brain.handle('groups.create', (group) => {
      created(group)
      return made
    })
  })
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(page.getByRole('combobox', { name: 'Search Bots' })).toHaveFocus()
  await userEvent.keyboard('paint{Enter}')
  // An image Bot can't coordinate, and one Bot is no group.
  await expect.element(page.getByRole('button', { name: 'Create the group' })).toBeDisabled()
  await userEvent.keyboard('rosa{Enter}{Backspace}anna{Enter}')
  await userEvent.keyboard('{Tab}Posters{Enter}')
  await expect.poll(() => created.mock.calls).toMatchObject([[{ name: 'Posters', botIds: [painter!.id, anna!.id], coordinatorBotId: anna!.id }]])
  await expect.element(page.getByRole('textbox', { name: 'Message Posters' })).toBeVisible()
})
