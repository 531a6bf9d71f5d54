/*
 * Drives the date field in a browser by keyboard and mouse, and checks which day has the focus and
 * which values come out. Field keeps the value in state, as a form's owner would, and passes each
 * change on to the test. The tests open the calendar through its button and then follow the focus
 * by the label of the focused element.
 */
import '../base.css'

import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { DateField } from './DateField.tsx'
import type { DateMode } from './day.ts'

afterEach(() => localStorage.clear())

interface FieldProps {
  mode?: DateMode
  start?: string
  min?: string
  onValue?: (value: string) => void
}

function Field({ mode = 'date', start = '', min, onValue }: FieldProps) {
  const [value, setValue] = useState(start)
  const change = (next: string): void => {
    setValue(next)
    onValue?.(next)
  }
  return (
    <GallerySettings>
      <form>
        <DateField mode={mode} label="When" required value={value} onValueChange={change} {...(min && { min })} />
        <button type="submit">Save</button>
      </form>
    </GallerySettings>
  )
}

/**
 * Matched at its start only, so whatever follows the label in the name doesn't matter.
 */
const open = () => page.getByRole('button', { name: /^When/ }).click()
const focusedName = () => document.activeElement?.getAttribute('aria-label')

test('the arrows, Home, End and the page keys walk the calendar into other months', async () => {
  const onValue = vi.fn()
  await render(<Field start="2026-01-31" onValue={onValue} />)
  await open()
  await userEvent.keyboard('{ArrowRight}')
  expect(focusedName()).toBe('Sunday, February 1, 2026')
  // End goes from Sunday the 1st to Saturday the 7th, so the week begins on Sunday here.
  await userEvent.keyboard('{End}')
  expect(focusedName()).toBe('Saturday, February 7, 2026')
  // Shift with PageUp goes back twelve months, to Friday, February 7, 2025; Home then leads to
  // Sunday the 2nd, and ArrowUp a week back to January 26.
  await userEvent.keyboard('{Shift>}{PageUp}{/Shift}{Home}{ArrowUp}')
  expect(focusedName()).toBe('Sunday, January 26, 2025')
  await userEvent.keyboard('{Enter}')
  // Walking about reports nothing; the single call comes from Enter.
  expect(onValue.mock.calls).toEqual([['2025-01-26']])
  expect(document.querySelector('[data-floating-card]')).toBeNull()
})

test('a day out of range can be reached but not chosen', async () => {
  const onValue = vi.fn()
  // A min this far off keeps the present day out of range whenever the test runs.
  await render(<Field min="2999-05-10" onValue={onValue} />)
  await open()
  expect(focusedName()).toBe('Friday, May 10, 2999')
  await userEvent.keyboard('{ArrowLeft}{Enter}')
  expect([focusedName(), onValue.mock.calls.length]).toEqual(['Thursday, May 9, 2999', 0])
  await expect.element(page.getByRole('button', { name: 'Today' })).toBeDisabled()
  // With force the click skips the checks made beforehand, so that a day below min can be pressed
  // and still take the focus.
  await page.getByRole('button', { name: 'Tuesday, April 30, 2999' }).click({ force: true })
  expect(focusedName()).toBe('Tuesday, April 30, 2999')
})

// 25 is no hour, so the time ends as it was, while 236 splits into 23 and 6. In the last case the
// arrow takes hour 9 to 8, and Tab leads on to the minutes, where 30 becomes 29.
test.each([
  ['7', '07:30'],
  ['25', '09:30'],
  ['236', '23:06'],
  ['1{Enter}', '01:30'],
  ['{ArrowDown}{Tab}{ArrowDown}', '08:29'],
])('typing %s into a time of 09:30 gives %s', async (keys, expected) => {
  let value = '09:30'
  await render(<Field mode="time" start={value} onValue={(next) => { value = next }} />)
  await open()
  await userEvent.keyboard(keys)
  expect(value).toBe(expected)
})

test('a form without its date is not sent: the field says so and takes the focus', async () => {
  await render(<Field />)
  await page.getByRole('button', { name: 'Save' }).click()
  const field = page.getByRole('button', { name: /^When/ })
  await expect.element(field).toHaveAttribute('aria-invalid', 'true')
  await expect.element(field).toHaveFocus()
})
