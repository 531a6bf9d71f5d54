/*
 * Checks SplitPane and Tooltip in a real browser, by pointer and by keyboard. Split holds the size
 * as a caller would, so each step starts from the width that the one before it left.
 */
import './base.css'

import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { Button } from './Button.tsx'
import { Tooltip } from './floating/Tooltip.tsx'
import { SplitPane } from './SplitPane.tsx'

function Split() {
  // The starting width, and also what Split falls back to when it is given no size.
  const [size, setSize] = useState(400)
  return (
    <div style={{ width: 1200, height: 300 }}>
      <SplitPane label="Width" size={size} onSizeChange={(next) => setSize(next ?? 400)} least={300} most={500} pane={<p style={{ width: 100, marginInlineStart: 200 }}>Files</p>}>Chat</SplitPane>
    </div>
  )
}

test('the edge between two parts is moved by pointer and keyboard, within its limits', async () => {
  await render(<Split />)
  const edge = page.getByRole('separator', { name: 'Width' })
  const width = (): number | undefined => page.getByText('Files').element().parentElement?.offsetWidth
  // ArrowLeft widens the pane by 16, from 400 to 416.
  await userEvent.keyboard('{Tab}{ArrowLeft}')
  expect([width(), edge.element().ariaValueNow]).toEqual([416, '416'])
  // End goes straight to the upper limit.
  await userEvent.keyboard('{End}')
  expect(width()).toBe(500)
  await userEvent.dblClick(edge)
  expect(width()).toBe(400)
  // The drop point asks for less than the lower limit, so the width stops at 300.
  await userEvent.dragAndDrop(edge, page.getByText('Files'))
  expect([width(), edge.element().ariaValueNow]).toEqual([300, '300'])
})

test('a tooltip shows by keyboard, describes what its control doesn’t say, and goes', async () => {
  await render(
    <>
      <Tooltip text="Nobody else sees it"><Button>Only you</Button></Tooltip>
      <Tooltip text="Copy"><Button aria-label="Copy">c</Button></Tooltip>
    </>,
  )
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('button', { name: 'Only you' })).toHaveAccessibleDescription('Nobody else sees it')
  await userEvent.keyboard('{Escape}')
  expect(document.querySelector('[role=tooltip]')).toBe(null)
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Copy')
  // This tooltip only repeats the button's name, so it isn't given as a description too.
  await expect.element(page.getByRole('button', { name: 'Copy' })).toHaveAccessibleDescription('')
  // The focus is still on the other button; the pointer alone brings this one up.
  await userEvent.hover(page.getByRole('button', { name: 'Only you' }))
  await expect.element(page.getByText('Nobody else sees it')).toBeVisible()
})
