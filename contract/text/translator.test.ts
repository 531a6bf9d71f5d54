/*
 * Checks the spacing of values set into Chinese text and the choice of the language.
 */
import { expect, test } from 'vitest'

import { resolveLanguage } from './language.ts'
import { spaced } from './translator.ts'

// A space appears only between a Latin word and a Chinese character; an existing space, a bracket
// or an empty value adds none.
test.each([
  ['Codex', '让', '完', ' Codex '],
  ['小明', '让', '完', '小明'],
  ['Codex', ' ', undefined, 'Codex'],
  ['é', '让', '完', 'é'],
  ['3', '「', '」', '3'],
  ['', '让', '完', ''],
])('%j between %j and %j', (value, before, after, expected) => {
  expect(spaced(value, before, after)).toBe(expected)
})

// The locale counts only under "system"; a chosen "en" wins over zh-CN.
test.each([
  ['system', 'ZH-Hant-TW', 'zh'],
  ['system', 'en-GB', 'en'],
  ['en', 'zh-CN', 'en'],
] as const)('the setting %s on %s', (setting, locale, language) => {
  expect(resolveLanguage(setting, locale)).toBe(language)
})
