/*
 * Drives menus, selects, date fields and dialogs in a real browser, and checks which layer a key
 * or a press closes and where the focus lands. Editor supplies one dialog with a control of each
 * kind and a second dialog that can open over it; the small helpers name the focused element and
 * count the open layers. The steps inside a test build on one another, as each key goes to
 * whatever the one before it left focused.
 */
import './base.css'

import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { Button } from './Button.tsx'
import { AppSelect } from './combobox/AppSelect.tsx'
import { DateField } from './dates/DateField.tsx'
import { AppDialog } from './dialog/AppDialog.tsx'
import { Overlay } from './dialog/Overlay.tsx'
import { PopupMenu } from './menu/PopupMenu.tsx'
import { SegmentedControl } from './SegmentedControl.tsx'

// What one test leaves in localStorage must not reach the next.
afterEach(() => localStorage.clear())

/**
 * The text content counts only where there is no aria-label.
 */
const focused = (): string | null | undefined => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent
const zones = ['Berlin', 'Paris', 'Shanghai'].map((label) => ({ value: label, label }))

function Editor({ onClosed, busy = false }: { onClosed?: () => void; busy?: boolean }) {
  const [open, setOpen] = useState(false)
  const [asks, setAsks] = useState(false)
  const [date, setDate] = useState('')
  const [zone, setZone] = useState('Berlin')
  // The dialog is taken away and the report made in the same call, so the calls of onClosed count
  // how often the dialog asked to be closed.
  const close = (): void => {
    setOpen(false)
    onClosed?.()
  }
  return (
    <GallerySettings>
      <Button onClick={() => setOpen(true)}>Edit</Button>
      {open && (
        <Overlay title="Editor" close={close} busy={busy}>
          <AppSelect label="Zone" value={zone} options={zones} change={setZone} />
          <DateField label="Day" value={date} onValueChange={setDate} />
          <PopupMenu label="More">
            <Button onClick={() => setAsks(true)}>Ask</Button>
            <Button>Copy</Button>
            <Button>Cut</Button>
          </PopupMenu>
          {asks && <Overlay title="Sure" close={() => setAsks(false)}>Really?</Overlay>}
        </Overlay>
      )}
    </GallerySettings>
  )
}

/**
 * A dialog with data-closing is still in the page, but no longer counts as open.
 */
const dialogs = (): number => document.querySelectorAll('dialog[open]:not([data-closing])').length
const cards = (): number => document.querySelectorAll('[data-floating-card]').length

test('by keyboard alone, Escape closes only the innermost layer and the focus goes back to its opener', async () => {
  await render(<Editor />)
  await userEvent.keyboard('{Tab}{Enter}')
  expect(focused()).toBe('Close')

  await userEvent.keyboard('{Tab}{ArrowDown}')
  await expect.poll(cards).toBe(1)
  await userEvent.keyboard('sha{Enter}')
  expect([cards(), dialogs(), focused()]).toEqual([0, 1, 'Shanghai'])
  // The list opens again and Escape closes it alone: the dialog is still there and the choice
  // stands.
  await userEvent.keyboard('{Enter}{Escape}')
  expect([cards(), dialogs(), focused()]).toEqual([0, 1, 'Shanghai'])

  await userEvent.keyboard('{Tab}{Enter}')
  // The focus has moved into a cell of the card's table.
  expect([cards(), document.activeElement?.closest('td')]).toEqual([1, expect.anything()])
  await userEvent.keyboard('{Escape}')
  expect([cards(), dialogs(), focused()]).toEqual([0, 1, 'Choose a date'])

  await userEvent.keyboard('{Tab}{Enter}')
  await expect.poll(focused).toBe('Ask')
  // From the first entry, ArrowUp goes round to the last.
  await userEvent.keyboard('{ArrowUp}')
  expect(focused()).toBe('Cut')
  // The search begins after Cut, goes round past Ask and stops at Copy; Cut itself would be tried
  // last.
  await userEvent.keyboard('c')
  expect(focused()).toBe('Copy')
  await userEvent.keyboard('{Home}{Enter}')
  expect([dialogs(), focused()]).toEqual([2, 'Close'])
  await userEvent.keyboard('{Escape}')
  // Only the inner dialog has gone. The menu's card is still open, with the focus on the entry
  // that opened the dialog.
  await expect.poll(() => [dialogs(), cards(), focused()]).toEqual([1, 1, 'Ask'])
  await userEvent.keyboard('{Escape}')
  expect([cards(), dialogs(), focused()]).toEqual([0, 1, 'More'])

  // More is the last stop in the dialog, so Tab goes round to the first.
  await userEvent.keyboard('{Tab}')
  expect(focused()).toBe('Close')
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => [document.querySelector('dialog'), focused()]).toEqual([null, 'Edit'])
})

test('Tab leaves an open list for what comes after its field', async () => {
  await render(<Editor />)
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByRole('combobox', { name: 'Zone' }).click()
  await userEvent.keyboard('{Tab}')
  expect([cards(), focused()]).toEqual([0, 'Choose a date'])
})

test('a press outside closes a card and leaves its dialog open', async () => {
  await render(<Editor />)
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByRole('button', { name: 'More' }).click()
  await expect.poll(cards).toBe(1)
  await page.getByRole('heading', { name: 'Editor' }).click()
  expect([cards(), dialogs()]).toEqual([0, 1])
})

test('a dialog closes once, beside a screen that renders all the time, and not at all while it is busy', async () => {
  const closed = vi.fn()
  const { rerender } = await render(<Editor busy />)
  await page.getByRole('button', { name: 'Edit' }).click()
  await userEvent.keyboard('{Escape}')
  expect(dialogs()).toBe(1)
  // No longer busy from here on. This handler would report 0.
  await rerender(<Editor onClosed={() => closed(0)} />)
  await userEvent.keyboard('{Escape}')
  // Renders go on until the close is reported, each with a handler that carries its own number. A
  // result above 0 shows that a handler from a later render ran, not the one that was there when
  // Escape was pressed.
  for (let frame = 1; closed.mock.calls.length === 0; frame += 1) await rerender(<Editor onClosed={() => closed(frame)} />)
  expect(closed).toHaveBeenCalledOnce()
  expect(closed.mock.calls[0]?.[0]).toBeGreaterThan(0)
})

test('Tab goes round inside a dialog, over a text that scrolls and a last choice of several', async () => {
  await render(
    <GallerySettings>
      <Button>Outside</Button>
      <Overlay
        title="Terms"
        close={() => {}}
        footer={<SegmentedControl label="Answer" options={['yes', 'no'].map((value) => ({ value, label: value }))} value="yes" onValueChange={() => {}} />}
      >
        <p style={{ height: 2000 }}>Long text</p>
      </Overlay>
    </GallerySettings>,
  )
  // The paragraph's parent is the part that scrolls, and it has to be a Tab stop for the keyboard
  // to reach it.
  const text = page.getByText('Long text').element().parentElement
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).toBe(text)
  await userEvent.keyboard('{End}')
  await expect.poll(() => text?.scrollTop).toBeGreaterThan(0)
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).toBe(page.getByRole('radio', { name: 'yes' }).element())
  // The choices are one stop together: Tab goes from "yes" round to Close, not to "no".
  await userEvent.keyboard('{Tab}')
  expect(focused()).toBe('Close')
  // Two steps back: from Close round to the answer, then to the text.
  await userEvent.keyboard('{Shift>}{Tab}{Tab}{/Shift}')
  expect(document.activeElement).toBe(text)
})

test('an application dialog folds what is unfolded before it closes, and may refuse to close', async () => {
  const mayClose = vi.fn(() => false)
  await render(
    <GallerySettings>
      <AppDialog title="About" canClose={mayClose} close={() => {}}>
        <details open>
          <summary>Parts</summary>
        </details>
      </AppDialog>
    </GallerySettings>,
  )
  await userEvent.keyboard('{Escape}')
  // The first Escape folds the details and focuses its summary; canClose hasn't been asked yet.
  expect([document.querySelector('details')?.open, focused(), mayClose.mock.calls.length]).toEqual([false, 'Parts', 0])
  // With nothing left to fold, each Escape asks canClose once. It gives false, so three keys make
  // three calls and the dialog stays.
  await userEvent.keyboard('{Escape}{Escape}{Escape}')
  expect([dialogs(), mayClose.mock.calls.length]).toEqual([1, 3])
})
