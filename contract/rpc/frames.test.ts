/*
 * Feeds edge values to the frame schemas and to the two helpers of the errors module, and checks
 * what is accepted, reported or thrown.
 */
import { describe, expect, it } from 'vitest'
import * as z from 'zod'

import { validateTimeout, validationIssues } from './errors.ts'
import { PortReservedMessageSchema, requestIdSchema, rpcErrorSchema, rpcErrorWithDataSchema, successSchema } from './frames.ts'

const accepts = (schema: z.ZodType, value: unknown) => schema.safeParse(value).success

describe('frames', () => {
  // 2 ** 53 is a whole number, yet `z.int()` takes safe integers only and refuses it like 1.5.
  it.each([['abc', true], [7, true], [null, true], [1.5, false], [2 ** 53, false], [{}, false]])('take %j as an id: %s', (id, valid) => {
    expect(accepts(requestIdSchema, id)).toBe(valid)
  })

  it('hold either a result or an error', () => {
    const error = { code: -32_000, message: 'x' }
    expect(accepts(successSchema, { jsonrpc: '2.0', id: 1, result: null })).toBe(true)
    expect(accepts(successSchema, { jsonrpc: '2.0', id: 1 })).toBe(false)
    expect(accepts(successSchema, { jsonrpc: '2.0', id: 1, result: 1, error })).toBe(false)
    expect(accepts(rpcErrorSchema, { jsonrpc: '2.0', id: 1, result: 1, error })).toBe(false)
    const withData = { jsonrpc: '2.0', id: null, error: { ...error, data: 1 } }
    // The first schema is strict about the error object, so the extra `data` alone makes it refuse
    // the whole message.
    expect([accepts(rpcErrorSchema, withData), accepts(rpcErrorWithDataSchema, withData)]).toEqual([false, true])
  })

  it.each([
    [{ $veskbot: 'rpc.cancel', id: 'a'.repeat(128) }, true],
    [{ $veskbot: 'rpc.cancel', id: 'a'.repeat(129) }, false],
    [{ $veskbot: 'rpc.cancel', id: '' }, false],
    [{ $veskbot: 'rpc.stream', id: 'a', sequence: 0, done: true, chunk: 1 }, true],
    [{ $veskbot: 'rpc.stream', id: 'a', sequence: -1, done: false }, false],
    [{ $veskbot: 'rpc.stream', id: 'a', sequence: 1.5, done: false }, false],
    [{ $veskbot: 'rpc.other', id: 'a' }, false],
  ])('beside the messages: %j is %s', (frame, valid) => {
    expect(accepts(PortReservedMessageSchema, frame)).toBe(valid)
  })
})

it('reports issues by name and never by value', () => {
  const unknown = Object.fromEntries(Array.from({ length: 12 }, (_, index) => [`key${index}`, 'secret']))
  // Six list items are wrong and the twelve extra keys together make one more issue: seven in all,
  // cut to five.
  const { error } = z.strictObject({ list: z.array(z.number()) }).safeParse({ list: [1, 'a', 'b', 'c', 'd', 'e', 'f'], ...unknown })
  const issues = error ? validationIssues(error) : []
  expect(issues).toHaveLength(5)
  expect(issues[0]).toEqual({ path: 'list.1', code: 'invalid_type' })
  // Here the object itself is at fault, hence the empty path, and only eight of its twelve unknown
  // keys are named.
  const strict = z.strictObject({}).safeParse(unknown).error
  expect(strict && validationIssues(strict)).toEqual([{ path: '', code: 'unrecognized_keys', keys: Object.keys(unknown).slice(0, 8) }])
})

it('takes the time-outs that timers take', () => {
  // Fractions pass, zero does not, and the upper bound itself is still allowed. NaN is refused
  // because every comparison with it is false.
  expect([validateTimeout(0.5), validateTimeout(2 ** 31 - 1)]).toEqual([0.5, 2 ** 31 - 1])
  for (const timeout of [2 ** 31, 0, -1, Number.NaN, Infinity]) expect(() => validateTimeout(timeout)).toThrow('Invalid RPC timeout')
})
