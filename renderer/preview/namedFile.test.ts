/*
 * Checks which file a name finds in a small list, by whole path, by ending, or not at all.
 */
import { expect, test } from 'vitest'

import type { TurnFile } from '#contract/changes/turn.ts'

import { namedFile } from './namedFile.ts'

const file = (displayPath: string, kind: TurnFile['kind'] = 'add'): TurnFile =>
  ({ path: `/home/ana/site/${displayPath}`, displayPath, kind, added: 1, removed: 0, binary: false, diffAvailable: true })
/**
 * Two of these end in `index.md`; the bare name still finds the top one, because exact matches
 * come before endings.
 */
const files = [file('index.md'), file('docs/index.md'), file('docs/plan.md'), file('old.md', 'delete')]

// `lan.md` finds nothing, since an ending must follow a slash.
test.each([
  ['index.md', 'index.md'],
  ['./docs/index.md', 'docs/index.md'],
  ['/home/ana/site/docs/plan.md', 'docs/plan.md'],
  ['plan.md', 'docs/plan.md'],
  ['lan.md', undefined],
  ['old.md', undefined],
  ['docs/', undefined],
  ['', undefined],
])('"%s" names %s', (name, found) => {
  expect(namedFile(files, name)?.displayPath).toBe(found)
})

test('a name that could mean two files means none', () => {
  expect(namedFile([file('a/x.md'), file('b/x.md')], 'x.md')).toBeUndefined()
})
