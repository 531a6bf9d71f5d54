/*
 * Checks ContextMenu with real keys, presses and wheel events: how the focus moves among its
 * items, what closes it, where it is placed and who has the focus afterwards. Pressed opens the
 * menu at a given point, with its button as the opener and a text field as another place for the
 * focus to go.
 */
import '../base.css'

import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { Button } from '../Button.tsx'
import { ContextMenu, MenuItem } from './ContextMenu.tsx'

function Pressed({ x, y }: { x: number; y: number }) {
  const [opener, setOpener] = useState<HTMLElement>()
  const close = (): void => setOpener(undefined)
  return (
    <>
      <Button onClick={({ currentTarget }) => setOpener(currentTarget)}>Message</Button>
      <input aria-label="Reply" />
      {opener && (
        <ContextMenu label="Actions" opener={opener} x={x} y={y} close={close}>
          {['Quote', 'Copy', 'Retry', 'Delete'].map((name) => <MenuItem key={name} disabled={name === 'Retry'} onClick={close}>{name}</MenuItem>)}
        </ContextMenu>
      )}
    </>
  )
}

const focused = (): string | null | undefined => document.activeElement?.ariaLabel ?? document.activeElement?.textContent
const menu = (): Element | null => document.querySelector('[role=menu]')

test('a menu is used by keyboard, and gives the focus back', async () => {
  await render(<Pressed x={10} y={10} />)
  await userEvent.keyboard('{Tab}{Enter}')
  expect(focused()).toBe('Quote')
  // Quote, Copy, then Delete: Retry is disabled and is passed over.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  expect(focused()).toBe('Delete')
  // ArrowDown goes round to Quote, and ArrowUp from Quote goes round to Delete.
  await userEvent.keyboard('{ArrowDown}{End}{Home}{ArrowUp}{Escape}')
  expect([menu(), focused()]).toEqual([null, 'Message'])
  // The first Enter opens the menu, the second chooses Quote, which closes it.
  await userEvent.keyboard('{Enter}{Enter}')
  expect([menu(), focused()]).toEqual([null, 'Message'])
  await userEvent.keyboard('{Enter}{Tab}')
  expect(menu()).toBe(null)
})

test('a menu stays in the window, and closes for a turn of the wheel but not for a page that scrolls by itself', async () => {
  await render(<Pressed x={5000} y={5000} />)
  await page.getByRole('button').click()
  // While the menu is still coming up, its rectangle isn't the final one.
  await Promise.all(document.getAnimations().map(({ finished }) => finished))
  const { right, bottom } = menu()?.getBoundingClientRect() ?? new DOMRect()
  // The point at 5000 is far outside, so the menu is held 8 pixels from the right and lower edges.
  expect([window.innerWidth - right, window.innerHeight - bottom].map(Math.round)).toEqual([8, 8])
  document.body.dispatchEvent(new Event('scroll', { bubbles: true }))
  expect(menu()).not.toBe(null)
  document.body.dispatchEvent(new WheelEvent('wheel', { bubbles: true }))
  await expect.poll(menu).toBe(null)
  expect(focused()).toBe('Message')
  await page.getByRole('button').click()
  await page.getByRole('textbox').click()
  // A press outside leaves the focus where the person put it, not on the opener.
  expect([menu(), focused()]).toEqual([null, 'Reply'])
})
