/*
 * Drives the gallery pages of the connections screen in a real browser, through roles, names and
 * visible texts rather than component internals. Each test renders one page through show and then
 * walks a path a person would take: adding and deleting a server, repairing a failed one, changing
 * an address after typing a key, and starting from an empty list. Steps depend on the ones before
 * them, so an awaited expectation often doubles as the wait that the next key press or click
 * needs.
 */
import '../kit/base.css'

import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { ConnectionAdding, ConnectionList, ConnectionsEmpty } from './connections.gallery.tsx'

// show writes a setting to localStorage, which outlives a render, so it is emptied to keep tests
// independent of each other.
afterEach(() => localStorage.clear())

/**
 * Stores the appearance before rendering, because the tests look elements up by their English
 * texts and need the language fixed from the first render.
 */
const show = async (Page: () => React.ReactNode): Promise<void> => {
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en', theme: 'light' }))
  await render(<GallerySettings><Page /></GallerySettings>)
}
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

test('by keyboard alone, a server is added, given to one Bot alone and deleted', async () => {
  await show(ConnectionList)
  await expect.element(button(/^Notes/)).toBeVisible()
  // element() looks the button up at once, without retrying, which is why the row of Notes is
  // awaited first.
  button('Add').element().focus()
  await userEvent.keyboard('{Enter}')
  // Enter goes to whatever has the focus. Without this wait the second Enter could land on Add
  // again instead of on the first menu item.
  await expect.element(page.getByRole('menuitem').first()).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  const paste = page.getByRole('textbox', { name: 'Command, address or configuration' })
  await expect.element(paste).toHaveFocus()
  await userEvent.fill(paste, 'npx -y @example/notes-server')
  button('Review').element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('npx -y @example/notes-server', { exact: true })).toBeVisible()
  button('Connect').element().focus()
  await userEvent.keyboard('{Enter}')

  // The pattern fits both "Ada may use it" and "Ada may not use it", so the pressed state is
  // checked before the click to show that access was there to be taken away.
  const ada = page.getByRole('button', { name: /^Ada may/ })
  await expect.element(ada).toHaveAttribute('aria-pressed', 'true')
  await userEvent.click(ada)
  await expect.element(page.getByRole('button', { name: 'Ada may not use it' })).toBeVisible()
  await expect.element(page.getByRole('tab', { name: 'Who 3' })).toBeVisible()

  await userEvent.click(page.getByRole('tab', { name: 'Advanced' }))
  await userEvent.click(button('Delete'))
  await expect.element(page.getByRole('dialog', { name: 'Delete Notes?' })).toBeVisible()
  await userEvent.click(button('Delete'))
  await expect.element(page.getByText('Notes was deleted.')).toBeVisible()
  await expect.element(button(/^Notes/)).not.toBeInTheDocument()
})

test('what fails offers its next step in the list and where it is opened', async () => {
  await show(ConnectionList)
  await userEvent.click(page.getByRole('button', { name: 'See what’s wrong · Files of the office' }))
  const dialog = page.getByRole('dialog', { name: 'Files of the office' })
  await expect.element(dialog.getByText('It could not start')).toBeVisible()
  await expect.element(dialog.getByRole('button', { name: 'Run it outside the sandbox' })).toBeVisible()
  await userEvent.click(dialog.getByRole('button', { name: 'Test' }))
  await expect.element(dialog.getByText('Ready')).toBeVisible()
  await expect.element(dialog.getByText('It could not start')).not.toBeInTheDocument()
})

test('a key that was typed for one address is not sent to another', async () => {
  await show(ConnectionAdding)
  const paste = page.getByRole('textbox', { name: 'Command, address or configuration' })
  await userEvent.fill(paste, 'https://one.example.com/mcp')
  await userEvent.click(page.getByRole('button', { name: /^Fill it in by hand/ }))
  await userEvent.click(page.getByText('With a key'))
  const key = page.getByLabelText('Key', { exact: true })
  await userEvent.fill(key, 'secret')
  // Only the address changes here. The key locator is resolved afresh by the expectation below, so
  // it checks the form as it stands after the change.
  await userEvent.fill(paste, 'https://two.example.com/mcp')
  await expect.element(key).not.toBeInTheDocument()
})

test('nothing yet leads to adding something', async () => {
  await show(ConnectionsEmpty)
  await expect.element(page.getByText('Nothing is connected yet')).toBeVisible()
  await userEvent.click(button('Add'))
  await userEvent.click(page.getByRole('menuitem', { name: /^A package/ }))
  await expect.element(page.getByRole('dialog', { name: 'Add a package' })).toBeVisible()
})
