/*
 * Tests the island in a real browser, as it depends on layout, hover and wheel events. The first
 * test follows one chosen item through turning, opening, reordering and removal, each step
 * building on the one before. The second covers the row of faces and the sizes it reports.
 */
import '../kit/base.css'

import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { exampleView } from './exampleView.ts'
import { Island } from './Island.tsx'

/**
 * Finds the work button by the start of its title, which changes with the shown item; the arrows
 * have other titles.
 */
const shown = () => page.getByTitle(/^Open/)
const [first, second, third] = exampleView.items

test('the shown work can be turned, stays while it goes on, and opens with a press', async () => {
  const act = vi.fn()
  const { rerender } = await render(<Island view={exampleView} act={act} />)
  // A step back from the first of three items wraps around to the third.
  await page.getByRole('button', { name: 'Previous' }).click()
  await expect.element(shown()).toHaveAttribute('title', third.open)
  await expect.element(page.getByText('3/3')).toBeVisible()
  await page.getByRole('button', { name: 'Next' }).click()
  await expect.element(shown()).toHaveAttribute('title', first.open)
  // The event bubbles from the counter up to the island. Its 120 pixels are twice the step, yet
  // turn only one item.
  page.getByText('1/3').element().dispatchEvent(new WheelEvent('wheel', { deltaY: 120, bubbles: true }))
  await expect.element(shown()).toHaveAttribute('title', second.open)
  // Sizes are reported through the same callback, so only calls of the kind "open" are ruled out.
  expect(act).not.toHaveBeenCalledWith(expect.objectContaining({ kind: 'open' }))
  await shown().click()
  expect(act).toHaveBeenCalledWith({ kind: 'open', key: second.key })

  await rerender(<Island view={{ ...exampleView, items: [third, first, second] }} act={act} />)
  await expect.element(shown()).toHaveAttribute('title', second.open)
  // With the chosen item gone the first one is shown, and a single item has no arrows, which
  // leaves one button.
  await rerender(<Island view={{ ...exampleView, items: [first] }} act={act} />)
  await expect.element(shown()).toHaveAttribute('title', first.open)
  expect(page.getByRole('button').elements()).toHaveLength(1)
})

test('all faces in a row give way to the work under the pointer, and the window follows their size', async () => {
  const act = vi.fn()
  await render(<Island view={{ ...exampleView, mode: 'avatars' }} act={act} />)
  // The observer reports after layout, so the call has to be waited for. The width depends on the
  // text; the height doesn't.
  await vi.waitFor(() => expect(act).toHaveBeenCalledWith({ kind: 'size', width: expect.any(Number), height: 44 }))
  await userEvent.hover(page.getByText('3 at work'))
  await expect.element(page.getByText('Ann', { exact: true })).toBeVisible()
  await vi.waitFor(() => expect(act).toHaveBeenCalledWith(expect.objectContaining({ kind: 'size', width: 520 })))
})
