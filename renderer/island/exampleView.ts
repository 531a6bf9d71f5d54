/*
 * A fixed view of three items whose running times fall into each unit that the island can show: 42
 * seconds, 6 minutes and 2 hours. The starts are counted back from when the module loads, so the
 * times go on growing while it is in use.
 */
import type { IslandItem, IslandView } from '#contract/desktop/island.ts'

const work = (key: string, name: string, text: string, seconds: number, color: string, shape: string): IslandItem => ({
  key,
  name,
  text,
  open: `Open the work of ${name}`,
  avatar: { shape, color, eyes: 'marks', image: null },
  startedAt: Date.now() - seconds * 1000,
})

/** Three Bots at work, for examples and tests. */
export const exampleView = {
  mode: 'full',
  labels: { previous: 'Previous', next: 'Next', working: '{count} at work', seconds: '{count} s', minutes: '{count} min', hours: '{count} h' },
  items: [
    work('a', 'Ann', 'Reading report-2026-with-a-rather-long-name-that-does-not-fit.md', 42, 'violet', 'blob'),
    { ...work('b', 'Ben', 'Waiting for you: run the tests', 360, 'teal', 'cat'), runner: 'on Studio' },
    work('c', 'Cleo', 'Writing an answer', 7300, 'orange', 'ghost'),
  ],
} satisfies IslandView
