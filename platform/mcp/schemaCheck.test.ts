/*
 * Checks that schemas with the same id stay apart, and that a hostile or broken one holds nobody
 * up.
 */
import { expect, test } from 'vitest'

import { faultIn } from './schemaCheck.ts'

/**
 * Doubles with each level: a depth of 15 gives 32,768 strings to check.
 */
const nested = (depth: number): object => (depth === 0 ? { type: 'string' } : { anyOf: [nested(depth - 1), nested(depth - 1)] })

test('a value is checked by its own tool\'s schema, also where another has the same id', () => {
  const schema = (required: string) => ({ $id: 'https://example.com/input', type: 'object', required: [required] })
  expect(faultIn({ word: 1 }, schema('word'))).toBeUndefined()
  expect(faultIn({ word: 1 }, schema('file'))).toContain('\'file\'')
})

test.each([
  ['that is endless', { properties: { word: nested(15) } }],
  ['whose pattern never ends', { properties: { word: { type: 'string', pattern: '^(a+)+$' } } }],
  ['that can\'t be read', { $ref: '#/nowhere' }],
])('nobody waits for a schema %s', (_, schema) => {
  const startedAt = performance.now()
  // The final 'b' makes the pattern fail, after it has tried countless ways to split the 60
  // letters.
  expect(faultIn({ word: `${'a'.repeat(60)}b` }, schema)).toBeUndefined()
  expect(performance.now() - startedAt).toBeLessThan(10_000)
})
