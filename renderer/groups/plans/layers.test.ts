/*
 * Checks how steps are grouped into layers by what they depend on, each layer written as its ids
 * with spaces between.
 */
import { expect, test } from 'vitest'

import { layers } from './layers.ts'

const step = (id: string, ...dependsOn: string[]) => ({ id, dependsOn })
const idsOf = (steps: Parameters<typeof layers>[0]) => layers(steps).map((layer) => layer.map(({ id }) => id).join(' '))

// In the circle, `a` is entered first and holds 0 for the time being, `b` gets 1 + 0 = 1, and `a`
// ends at 1 + 1 = 2, so `b` comes first.
test.each([
  { name: 'what needs nothing begins together', steps: [step('c', 'a', 'b'), step('a'), step('b')], shown: ['a b', 'c'] },
  { name: 'the longest way counts', steps: [step('a'), step('b', 'a'), step('c', 'a', 'b')], shown: ['a', 'b', 'c'] },
  { name: 'an unknown step is not waited for', steps: [step('a', 'gone')], shown: ['a'] },
  { name: 'a circle comes to its end', steps: [step('a', 'b'), step('b', 'a')], shown: ['b', 'a'] },
])('$name', ({ steps, shown }) => {
  expect(idsOf(steps)).toEqual(shown)
})
