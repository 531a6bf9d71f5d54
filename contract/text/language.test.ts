/*
 * Checks that a system locale counts by its beginning, in upper or lower case, and that a chosen
 * language overrides it.
 */
import { expect, test } from 'vitest'

import { resolveLanguage } from './language.ts'

test.each([
  ['system', 'ZH-Hant-TW', 'zh'],
  ['system', 'en-GB', 'en'],
  ['en', 'zh-CN', 'en'],
] as const)('the setting %s on %s', (setting, locale, language) => {
  expect(resolveLanguage(setting, locale)).toBe(language)
})
