/*
 * Checks inboxAge in English against a fixed clock.
 */
import { expect, test } from 'vitest'

import { inboxAge } from './inboxAge.ts'

const now = Date.UTC(2026, 2, 4)

// A time five minutes ahead counts as now, and 1439 minutes round down to 23 hours.
test.each([[-5, 'Just now'], [0.5, 'Just now'], [59, '59 minutes ago'], [60, '1 hour ago'], [1439, '23 hours ago'], [1440, '1 day ago']])(
  '%d minutes are %s',
  (minutes, text) => {
    expect(inboxAge(new Date(now - minutes * 60_000).toISOString(), 'en', 'Just now', now)).toBe(text)
  },
)
