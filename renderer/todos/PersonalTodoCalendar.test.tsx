/*
 * Checks that the keyboard moves the focus through the calendar by day, week and month.
 */
import '../kit/base.css'

import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { addDays, addMonths, today } from '../kit/dates/day.ts'
import { fullDay } from './dueText.ts'
import { TodosCalendar } from './todos.gallery.tsx'

test('the arrow keys lead from day to day, also into another month', async () => {
  // Set before rendering, because the days are found by their full date in English.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  await render(<GallerySettings><TodosCalendar /></GallerySettings>)
  const dayOf = (date: Date) => page.getByRole('button', { name: fullDay(date, 'en') })
  dayOf(today()).element().focus()
  // A week down and a day back: 7 - 1 = 6 days after today.
  await userEvent.keyboard('{ArrowDown}{ArrowLeft}')
  await expect.element(dayOf(addDays(today(), 6))).toHaveFocus()
  // Goes a month on from that day, which need not be in today's month.
  await userEvent.keyboard('{PageDown}')
  await expect.element(dayOf(addMonths(addDays(today(), 6), 1))).toHaveFocus()
})
