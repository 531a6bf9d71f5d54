/*
 * Opens the gallery's pages in a real browser and expects `faults` to find nothing, first in each
 * page as it loads and then after a click that opens something. Both sets run in the light and the
 * dark theme, since contrast can fail in one and hold in the other. Pages come from the shared
 * map, so a new one joins the first set by itself; what can be opened is listed by hand.
 */
import '../kit/base.css'

import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { faults } from './faults.ts'
import { GallerySettings } from './GallerySettings.tsx'
import { pages } from './pages.ts'

// The appearance is kept in local storage, which would otherwise carry over into the next test.
afterEach(() => localStorage.clear())

async function show(name: string, theme: 'light' | 'dark'): Promise<void> {
  // Stored before rendering, because GallerySettings reads the appearance only for its first
  // state. The language is fixed to English, as the openers below are found by their English
  // names.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en', theme }))
  const Page = pages.get(name)
  if (!Page) throw new Error(`No page ${name}`)
  await render(<GallerySettings><Page /></GallerySettings>)
}

const themes = ['light', 'dark'] as const

test.for(themes.flatMap((theme) => [...pages.keys()].map((name) => ({ name, theme }))))(
  '$name can be used by everybody, $theme',
  async ({ name, theme }) => {
    await show(name, theme)
    expect(await faults()).toEqual([])
  },
)

// Each look is repeated for both themes, so 18 openers make 36 tests. A name here must change
// together with the label on its page.
test.for(
  themes.flatMap((theme) =>
    [
      { name: 'Pickers', opener: 'Model' },
      { name: 'Pickers', opener: 'Start Choose a date and time' },
      { name: 'Pickers', opener: 'Diagnostics' },
      { name: 'Dialogs', opener: 'New to-do' },
      { name: 'Folders', opener: 'Folders: Website and 3 more' },
      { name: 'Conversations', opener: 'New' },
      { name: 'Conversations', opener: 'App menu' },
      { name: 'Conversations', opener: 'Archive · 2' },
      { name: 'TopicList', opener: 'Three letters to the landlord' },
      { name: 'TodosListed', opener: 'New to-do' },
      { name: 'TodosListed', opener: 'Delete' },
      { name: 'TodosCalendar', opener: 'More actions' },
      { name: 'NewBot', opener: 'New Bot' },
      { name: 'NewGroup', opener: 'New group' },
      { name: 'Group', opener: 'About New website' },
      { name: 'AppPanels', opener: 'about' },
      { name: 'AppPanels', opener: 'feedback' },
      { name: 'AppPanels', opener: 'updates' },
    ].map((look) => ({ ...look, theme })),
  ),
)('what "$opener" opens can be used by everybody, $theme', async ({ name, opener, theme }) => {
  await show(name, theme)
  // The model picker's trigger has the role of a combobox; the other openers are buttons.
  const role = opener === 'Model' ? 'combobox' : 'button'
  // `exact` keeps "New" from also matching "New to-do". `first` is needed where a name occurs more
  // than once, as "Model" does on the Pickers page.
  await userEvent.click(page.getByRole(role, { name: opener, exact: true }).first())
  expect(await faults()).toEqual([])
})
