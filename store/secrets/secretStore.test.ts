/*
 * Tests how secrets are wrapped, encrypted, ordered and hidden, with a cipher that merely reverses
 * bytes. That is enough to tell stored bytes from plain text, and `hidden` records every value the
 * store asks to keep out of sight. One test brings a cipher of its own to decide when an
 * encryption ends.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createTestStore } from '../testStore.ts'
import { connectorValuePrefix, decodedValue } from './connectorValue.ts'
import { type SecretCipher, SecretStore } from './secretStore.ts'

let store: Store
let secrets: SecretStore
let hidden: string[]
beforeEach((test) => {
  store = createTestStore(test)
  hidden = []
  const reversed = (bytes: Uint8Array): Buffer => Buffer.from(bytes).reverse()
  const cipher: SecretCipher = {
    encrypt: async (plain) => reversed(Buffer.from(plain)),
    decrypt: async (bytes) => reversed(bytes).toString(),
    hide: (value) => void hidden.push(value),
  }
  secrets = new SecretStore(store, cipher)
})

const scope = 'user-secret'
/**
 * Sixteen times "0A" gives the 32 upper-case hex digits that mark an imported connector's name.
 */
const imported = `IMPORT_${'0A'.repeat(16)}_TOKEN`
const wrapped = (value: unknown): string => connectorValuePrefix + JSON.stringify(value)

test('only the values of imported connectors are unwrapped', () => {
  // Each case is scope, name, decrypted text and what comes out, a pattern standing for an error.
  // Unwrapping needs the scope, the upper-case name and the prefix together: without a fitting
  // scope or name, the wrapped text comes back as it is. Without the prefix the text has to pass
  // as an ordinary secret, which "!secret" does not.
  const cases: [string, string, string, string | RegExp][] = [
    [scope, imported, wrapped(' any\ntext '), ' any\ntext '],
    [scope, imported, wrapped({ value: '8080', configuration: true }), '8080'],
    [scope, imported, 'stored-without-the-tag', 'stored-without-the-tag'],
    [scope, imported, wrapped({ value: 'secret', configuration: true, more: 1 }), /^Saved connector value unavailable$/],
    [scope, imported, `${connectorValuePrefix}secret`, /^Saved connector value unavailable$/],
    [scope, imported.toLowerCase(), wrapped('x'), wrapped('x')],
    ['provider', imported, wrapped('x'), wrapped('x')],
    [scope, 'TOKEN', 'secret ', /Unsafe secret value/],
    [scope, imported, '!secret', /Unsafe secret value/],
  ]
  for (const [inScope, name, plain, expected] of cases) {
    const decode = () => decodedValue(inScope, name, plain)
    if (typeof expected === 'string') expect(decode()).toBe(expected)
    else expect(decode, plain).toThrow(expected)
  }
})

test('secrets come back as they were given, and lie encrypted in the database', async () => {
  await secrets.set(scope, 'TOKEN', 'first')
  await secrets.set(scope, 'TOKEN', 'second')
  await secrets.set(scope, imported, 'two\nlines')
  await secrets.set('provider', 'TOKEN', 'other')
  // The same two lines were accepted above under the imported name, where they are wrapped in
  // JSON.
  await expect(secrets.set(scope, 'LINES', 'two\nlines')).rejects.toThrow('Unsafe secret value')
  expect(secrets.names(scope)).toEqual([imported, 'TOKEN'])
  expect([await secrets.get(scope, 'TOKEN'), await secrets.get(scope, imported)]).toEqual(['second', 'two\nlines'])
  // Only the reversed bytes of "second" are in the table.
  expect(store.database.get("SELECT 1 FROM secrets WHERE CAST(cipher AS TEXT) LIKE '%second%'")).toBeUndefined()
  expect([secrets.remove(scope, 'TOKEN'), secrets.remove(scope, 'TOKEN')]).toEqual([true, false])
  // Removing TOKEN from one scope leaves the secret of that name in the other.
  expect([await secrets.get(scope, 'TOKEN'), await secrets.get('provider', 'TOKEN')]).toEqual([undefined, 'other'])
})

test('a value that took long to encrypt does not undo what came after it', async () => {
  const slow = Promise.withResolvers<Uint8Array>()
  const late = new SecretStore(store, { encrypt: (plain) => (plain === 'slow' ? slow.promise : Promise.resolve(Buffer.from(plain))), decrypt: async (bytes) => Buffer.from(bytes).toString(), hide: () => {} })
  // Each call runs up to its encryption at once and so takes its number here: 1 for REPLACED and 2
  // for REMOVED. The quick value then gets 3 and the removal 4.
  const saved = ['REPLACED', 'REMOVED'].map((name) => late.set(scope, name, 'slow'))
  await late.set(scope, 'REPLACED', 'quick')
  late.remove(scope, 'REMOVED')
  // Now both slow values go on, find 1 < 3 and 2 < 4, and are not written.
  slow.resolve(Buffer.from('slow'))
  await Promise.all(saved)
  expect([await late.get(scope, 'REPLACED'), await late.get(scope, 'REMOVED')]).toEqual(['quick', undefined])
})

test('a value is hidden as soon as it is known, unless it is configuration', async () => {
  await secrets.set(scope, imported, 'secret')
  // The name still begins like that of an imported connector, so the value is wrapped and its
  // configuration mark is kept with it.
  await secrets.set(scope, `${imported}_PORT`, '8080', { configuration: true })
  await secrets.set(scope, 'TOKEN', 'other')
  expect(hidden).toEqual(['secret', 'other'])

  hidden = []
  // Makes this one secret impossible to read.
  store.database.run("UPDATE secrets SET cipher = x'' WHERE name = ?", imported)
  await secrets.warm(scope, new AbortController().signal)
  // warm passes over the broken secret and still reaches TOKEN. The port is read too, but its
  // stored mark says that it is configuration.
  expect(hidden).toEqual(['other'])
  // Asked for directly, the same secret does report its failure.
  await expect(secrets.get(scope, imported)).rejects.toThrow('Unsafe secret value')
})
