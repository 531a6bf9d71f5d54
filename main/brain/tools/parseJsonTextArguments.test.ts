/*
 * Checks that JSON text for a named argument becomes an object only when it parses to one; lists,
 * numbers, null, broken text and text beyond 256 KiB stay strings.
 */
import { expect, test } from 'vitest'

import { parseJsonTextArguments } from './parseJsonTextArguments.ts'

test.each<[unknown, unknown]>([
  ['{"a":1}', { a: 1 }],
  ['[1]', '[1]'],
  ['7', '7'],
  ['null', 'null'],
  ['{"a"', '{"a"'],
  [{ a: 1 }, { a: 1 }],
  [`{"a":"${'x'.repeat(256 * 1024)}"}`, expect.any(String)],
])('an argument that should be an object and is %j becomes one where it can', (given, expected) => {
  // The note also holds valid JSON but isn't named, so it must stay text.
  expect(parseJsonTextArguments('data')({ data: given, note: '{"b":2}' })).toEqual({ data: expected, note: '{"b":2}' })
  // Arguments that aren't an object as a whole come back unchanged.
  expect(parseJsonTextArguments('data')([given])).toEqual([given])
})
