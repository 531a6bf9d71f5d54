/*
 * Checks, without starting Git, which host `addressOf` finds and whether it accepts the address,
 * for URLs, the short ssh form, local paths, helper addresses and an empty string.
 */
import { expect, it } from 'vitest'

import { addressOf } from './remotes.ts'

it.each([
  ['https://person@example.com:8443/a/b.git', 'example.com', true],
  ['ssh://git@example.com/a', 'example.com', true],
  ['git@example.com:a/b.git', 'example.com', true],
  ['/somewhere/b.git', undefined, true],
  ['file:///somewhere/b.git', undefined, true],
  ['ext::sh -c touch% x', undefined, false],
  ['other://example.com/a', 'example.com', false],
  ['', undefined, false],
])('%s leads to %s', (url, host, isSupported) => {
  expect(addressOf(url)).toEqual({ url, host, isSupported })
})
