/*
 * Mounts the viewer on 600,000 lines, scrolls, unmounts, mounts it again and compares the first
 * line in sight. `files` outlives both mounts and carries the place from one to the other through
 * `pane`.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'

import { OpenFiles } from '../openFiles.ts'
import { CodeViewer } from './CodeViewer.tsx'
import type { ViewerPane } from './viewer.ts'

/**
 * Each line holds its own index, from which `first` reads the position.
 */
const text = Array.from({ length: 600_000 }, (_, index) => `line ${index}`).join('\n')

test('a long text comes back at the line where the person left it', async () => {
  const files = new OpenFiles()
  files.open({ name: 'server.log', source: { runId: crypto.randomUUID(), path: '/server.log' } })
  const key = files.getSnapshot().active
  const pane: ViewerPane = { reading: () => files.get(key).reading, update: (change) => files.update(key, change), describe: () => {}, ready: () => {}, fail: () => {} }
  const show = () =>
    render(
      <div style={{ display: 'flex', height: 400 }}>
        <CodeViewer name="server.log" file={{ kind: 'code', revision: '', text }} page={0} sheet={0} zoom={1} pane={pane} />
      </div>,
    )
  const scroller = () => document.querySelector('.cm-scroller') ?? expect.fail('There is no text')
  /** The first line that is seen. */
  const first = (): number => {
    const { top } = scroller().getBoundingClientRect()
    const line = [...document.querySelectorAll('.cm-line')].find((each) => each.getBoundingClientRect().top >= top)
    // Without a line in sight this is NaN, which satisfies none of the polls, so they go on.
    return Number(line?.textContent.slice('line '.length))
  }
  const before = await show()
  await expect.poll(first).toBe(0)
  scroller().scrollTo(0, 2_000_000)
  // Waits for the stored place too, since without it the second mount would begin at the top.
  await expect.poll(() => (files.get(key).reading.y > 0 ? first() : 0)).toBeGreaterThan(1000)
  // It settles once the lines there have been measured.
  let left = -1
  // Ends when two polls in a row see the same line.
  await expect.poll(() => left === (left = first())).toBe(true)
  await before.unmount()
  await show()
  await expect.poll(() => Math.abs(first() - left)).toBeLessThan(3)
})
