/*
 * Checks in a real browser that `VirtualList` draws few of its rows and holds their place on the
 * screen. Each test compares positions before and after a change, while `drawn` records which rows
 * were rendered.
 */
import './base.css'

import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { showRow } from './showRow.ts'
import { VirtualList } from './VirtualList.tsx'

interface Entry {
  id: number
}

/**
 * `to` is left out: `entries(1000, 4000)` ends with id 3999.
 */
const entries = (from: number, to: number): Entry[] => Array.from({ length: to - from }, (_, index) => ({ id: from + index }))
const drawn = vi.fn()
const Row = ({ item: { id } }: { item: Entry }) => {
  drawn(id)
  // Heights run from 20 to 219 pixels, so no single estimate fits: id 1000 gives 20, id 1001 gives
  // 57.
  return <p style={{ height: 20 + ((id * 37) % 200) }}>Row {id}</p>
}
const list = (items: Entry[]) => (
  <div style={{ display: 'grid', height: 400 }}>
    <VirtualList label="Rows" items={items} rowKey={({ id }) => `${id}`} Row={Row} rowText={({ id }) => `Row ${id}`} followsEnd />
  </div>
)
const topOf = (id: number): number => Math.round(document.querySelector(`[data-row="${id}"]`)?.getBoundingClientRect().top ?? 0)
const painted = (): Promise<void> => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))

test('a long list draws what is near, follows its end for who is there, and else keeps the place', async () => {
  const rows = entries(1000, 4000)
  const { rerender } = await render(list(rows))
  await expect.element(page.getByText('Row 3999')).toBeInViewport()
  expect(drawn.mock.calls.length).toBeLessThan(200)
  expect(page.getByRole('listitem').elements().length).toBe(3000)

  drawn.mockClear()
  await rerender(list([...rows, { id: 4000 }]))
  await expect.element(page.getByText('Row 4000')).toBeInViewport()
  // A set, as a row drawn twice counts once.
  expect(new Set(drawn.mock.calls.flat()).size).toBeLessThan(17)

  await userEvent.keyboard('{Tab}{PageUp}{PageUp}')
  await expect.element(page.getByText('Row 4000')).not.toBeInViewport()
  // Scrolling by keys may take several frames, so the place is noted only once row 3990 has
  // stopped moving.
  await vi.waitUntil(async () => {
    const before = topOf(3990)
    await painted()
    return topOf(3990) === before
  })
  const place = topOf(3990)
  await rerender(list([...entries(900, 1000), ...rows, ...entries(4000, 4100)]))
  await painted()
  expect(topOf(3990)).toBe(place)
})

test('any row can be shown, and stays there when what is around it is drawn', async () => {
  await render(list(entries(0, 3000)))
  const row = showRow(page.getByRole('group', { name: 'Rows' }).element(), '1500')
  expect(row?.querySelector('p')?.textContent).toBe('Row 1500')
  const place = topOf(1500)
  // Row 1500 is 120 pixels high, so in the middle of 400 it would begin about 140 down.
  expect(place).toBeGreaterThan(100)
  expect(place).toBeLessThan(200)
  await painted()
  await painted()
  expect(topOf(1500)).toBe(place)
})
