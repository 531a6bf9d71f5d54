/*
 * Runs the gallery's long list in a browser and uses it by keyboard once the popover is open: from
 * the search to the rows and back, then to a single match, its title field and out again.
 */
import '../../kit/base.css'

import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { TopicList } from './topics.gallery.tsx'

afterEach(() => localStorage.clear())

const topic = (name: string | RegExp) => page.getByRole('listitem').getByRole('button', { name })

test('among 5,000 topics the keyboard finds one by its title, and goes from row to row', async () => {
  // Has to be there before rendering, since the names looked for below are the English ones.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en', theme: 'light' }))
  await render(<GallerySettings><TopicList /></GallerySettings>)
  await page.getByRole('button', { name: 'Three letters to the landlord' }).click()
  const search = page.getByRole('searchbox', { name: 'Search topics' })
  await expect.element(search).toHaveFocus()
  await expect.element(topic(/Garden/).first()).toBeVisible()

  await userEvent.keyboard('{ArrowDown}{End}')
  // The first reading holds topics 0 to 99, and 99 % 4 = 3 picks the title "Garden".
  await expect.poll(() => document.activeElement?.textContent).toMatch(/Garden 99/)
  await userEvent.keyboard('{Home}{ArrowUp}')
  await expect.element(search).toHaveFocus()

  await userEvent.keyboard('garden 4999')
  // The heading of the period counts as a row beside the one match.
  await expect.poll(() => page.getByRole('listitem').elements().length).toBe(2)
  await userEvent.keyboard('{ArrowDown}{F2}')
  await expect.element(page.getByRole('textbox', { name: 'Rename “Garden 4999”' })).toHaveFocus()
  // Escape takes back the editing, not the list.
  await userEvent.keyboard('Other{Escape}')
  // The row's button has the focus again, with its old title.
  await expect.element(topic(/^Garden 4999/)).toHaveFocus()
})
