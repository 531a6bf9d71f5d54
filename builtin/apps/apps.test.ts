/*
 * Checks that each entry fits the app schema once marked as supported, has an https address, and
 * shares its id with no other.
 */
import { expect, test } from 'vitest'

import { BuiltinAppSchema } from '#contract/connectors/apps.ts'

import { apps } from './apps.ts'

test('each app can be shown, and is reached by an address of its own', () => {
  for (const { url, ...app } of apps) {
    expect(BuiltinAppSchema.safeParse({ ...app, supported: true }).error).toBeUndefined()
    expect(new URL(url).protocol).toBe('https:')
  }
  expect(new Set(apps.map(({ id }) => id)).size).toBe(apps.length)
})
