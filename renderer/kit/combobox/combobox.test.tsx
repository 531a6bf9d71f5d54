/*
 * Drives a real `Combobox` by keys and clicks and reads the result from the document and from a
 * mock of `onValueChange`. Every test begins with `open`, which renders the control and clicks its
 * trigger; the typing that follows relies on the search field having taken the focus.
 */
import '../base.css'

import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { Combobox } from './Combobox.tsx'
import type { ComboboxOption } from './options.ts'

afterEach(() => localStorage.clear())

/**
 * The rendered `value` stays as it was given, so a choice can be seen only in the returned mock.
 */
async function open(options: readonly ComboboxOption[], onValueChange = vi.fn(), value = ''): Promise<typeof onValueChange> {
  await render(
    <Combobox
      label="Model"
      options={options}
      value={value}
      onValueChange={onValueChange}
      noResultsText="Nothing"
      moreResultsText={(count) => `${count} more`}
    />,
  )
  await page.getByRole('combobox', { name: 'Model' }).click()
  return onValueChange
}

const shown = (): (string | null)[] => [...document.querySelectorAll('[role=option]')].map(({ textContent }) => textContent)
const titles = (): (string | null)[] => [...document.querySelectorAll('legend')].map(({ textContent }) => textContent)

test('every word has to be found, and names that begin with the first one come first', async () => {
  await open([
    { value: '1', label: 'Big Sonnet', group: 'A', keywords: ['fast'] },
    { value: '2', label: 'Opus', group: 'A', keywords: ['sonnet'] },
    { value: '3', label: 'Sonnet', group: 'B', keywords: ['fast'] },
    { value: '4', label: 'Small Sonnet', group: 'A', keywords: ['fast'] },
  ])
  await userEvent.keyboard(' sonnet  FAST')
  // Opus has no `fast` and drops out. `Sonnet` begins with the first word and moves ahead of the
  // other two, which keep their order, so title B comes before A.
  expect([shown(), titles()]).toEqual([['Sonnet', 'Big Sonnet', 'Small Sonnet'], ['B', 'A']])
  // Turns the last word into `FAST!`, which no option contains.
  await userEvent.keyboard('!')
  expect(document.querySelector('[data-floating-card] [role=status]')?.textContent).toBe('Nothing')
})

test('a long list shows its beginning and counts the rest', async () => {
  await open(Array.from({ length: 250 }, (_, index) => ({ value: `${index}`, label: `Option ${index}` })))
  // Of 250 options 200 are shown, which leaves 50.
  expect([shown().length, document.querySelector('[role=status]')?.textContent]).toEqual([200, '50 more'])
})

test('a list opens at the chosen option, however far down it is', async () => {
  const choose = await open(Array.from({ length: 250 }, (_, index) => ({ value: `${index}`, label: `Option ${index}` })), vi.fn(), '230')
  // The chosen option takes the last of the 200 places, after options 0 to 198, and 50 are still
  // left over.
  expect([shown().at(-1), document.querySelector('[role=status]')?.textContent]).toEqual(['Option 230', '50 more'])
  await expect.element(page.getByRole('option', { selected: true })).toBeInViewport()
  // One step up from 230 is therefore 198, not 229.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(choose.mock.calls).toEqual([['198']])
})

test('the arrows pass over what can’t be chosen, stop at the ends, and the chosen value is told again', async () => {
  const choose = await open(
    [{ value: 'a', label: 'A' }, { value: 'b', label: 'B', disabled: true }, { value: 'c', label: 'C' }],
    vi.fn(),
    'c',
  )
  // `c` is the last option, so both presses stay on it, and Enter reports it although it is the
  // value already.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}')
  expect(choose.mock.calls).toEqual([['c']])
})

test('a press on what can’t be chosen changes nothing', async () => {
  const choose = await open([{ value: 'a', label: 'A' }, { value: 'b', label: 'B', disabled: true }, { value: 'c', label: 'C' }])
  // Begins at `a`, as no option has the empty value, and passes over `b` to `c`.
  await userEvent.keyboard('{ArrowDown}')
  // `force` skips the wait for the option to become enabled.
  await userEvent.click(page.getByRole('option', { name: 'B' }), { force: true })
  expect(choose).not.toHaveBeenCalled()
  // Shows that the list is still open and that the press on `B` left `c` active.
  await userEvent.keyboard('{Enter}')
  expect(choose.mock.calls).toEqual([['c']])
})

test('keys that belong to an input method choose nothing', async () => {
  const choose = await open([{ value: 'a', label: 'A' }])
  const search = document.activeElement
  // Has to bubble, since React listens at the root and not on the field itself.
  search?.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  // An ordinary key press, so what holds it back is the composition the card has noted.
  await userEvent.keyboard('{Enter}')
  expect(choose).not.toHaveBeenCalled()
  search?.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  await userEvent.keyboard('{Enter}')
  expect(choose).toHaveBeenCalledOnce()
})
