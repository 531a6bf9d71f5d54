/*
 * Checks the dictionary as a whole for repeated keys and placeholders that differ, then the
 * translator built on it for counts, inserted values and Chinese spacing.
 */
import { expect, test } from 'vitest'

import { en, zh } from './dictionary.ts'
import type { Section } from './section.ts'
import { sections } from './sections.generated.ts'
import { createTranslator } from './translator.ts'

/**
 * Sorting lets the two languages use their placeholders in a different order. A missing text
 * counts as having none.
 */
const placeholders = (text: string | undefined): string[] => (text?.match(/\{\w+\}/g) ?? []).sort()

test('no key stands in two sections, and both languages fill the same placeholders', () => {
  const keys = sections.flatMap((section: Section) => Object.keys(section))
  // A repeated key would otherwise go unnoticed: the Map that mergeTranslations builds keeps just
  // the last text.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([])
  expect(keys.filter((key) => placeholders(zh.get(key)).join() !== placeholders(en.get(key)).join())).toEqual([])
})

test('a count chooses the form of a text, and a value is never read as a template', () => {
  const t = createTranslator('en')
  // Only the number 1 takes the singular. The string '1' gets the plural form.
  expect([0, 1, 2, '1'].map((count) => t('appMenu.dependencies', { count }))).toEqual([
    '0 open-source components',
    '1 open-source component',
    '2 open-source components',
    '1 open-source components',
  ])
  expect(t('appMenu.feedbackConfirm', { repository: '{repository}' })).toContain('in {repository}.')
  expect(t('appMenu.update.available')).toContain('{version}')
})

test('Chinese sets blanks between its characters and a Latin name', () => {
  expect(createTranslator('zh')('folders.label', { name: 'src', count: 3 })).toBe('src 及另外 3 个文件夹')
})
