/*
 * Covers how arguments are brought into one form, how definitions are compared, and how waiting
 * ends when a call is aborted.
 */
import { expect, test } from 'vitest'

import { abortable, combineAbortSignals } from './abort.ts'
import { normalizeToolArguments, stableStringify } from './toolCall.ts'

// An expected string is part of the error's message, anything else is the resulting record. The
// text 'null' is refused as an object, since that is what typeof says of null.
test.each<[unknown, unknown]>([
  [undefined, {}], [' ', {}], ['{"a":1}', { a: 1 }], [{ a: [null] }, { a: [null] }],
  ['{', 'invalid args JSON'], ['[1]', 'expected a JSON object, got array'], ['null', 'got object'], [5, 'got number'],
  [{ a: { b: [1, 2, Infinity] } }, 'value at a.b[2] is not a finite number'], [{ a: new Date(0) }, 'value at a is not a plain JSON object'],
  [{ a: undefined }, 'value at a is not JSON-serializable'], [{ [Symbol('a')]: 1 }, 'value at root has symbol keys'],
])('the arguments %j become %j', (given, expected) => {
  if (typeof expected === 'string') expect(() => normalizeToolArguments(given)).toThrow(expected)
  else expect(normalizeToolArguments(given)).toEqual(expected)
})

test('definitions that differ only in the order of their keys are the same', () => {
  expect(stableStringify({ b: [2, 1], a: { d: null, c: 'x' } })).toBe('{"a":{"c":"x","d":null},"b":[2,1]}')
})

test('whoever waits for a server learns at once that the call was stopped', async () => {
  const [one, two] = [new AbortController(), new AbortController()]
  // A single signal comes back as it is, without a new one around it.
  expect(combineAbortSignals(undefined, one.signal)).toBe(one.signal)
  expect(combineAbortSignals()).toBeUndefined()
  // Stays pending for good, so only the signal can end the wait.
  const never = new Promise(() => {})
  const waiting = abortable(never, combineAbortSignals(one.signal, two.signal))
  two.abort('too slow')
  // A reason given as a string arrives as an Error with that message; a null reason gets the
  // general one.
  await expect(waiting).rejects.toThrow(new Error('too slow'))
  await expect(abortable(never, AbortSignal.abort(null))).rejects.toThrow('MCP request aborted')
  await expect(abortable(Promise.reject(new Error('refused')), one.signal)).rejects.toThrow('refused')
})
