import type { Language } from './language.ts'
import type { Section } from './section.ts'
import { sections } from './sections.generated.ts'

type Keys<S> = S extends Section ? Extract<keyof S, string> : never

/** Every key that has a text. */
export type TextKey = Keys<(typeof sections)[number]>

/** The texts of these sections in one language, by key. */
export function mergeTranslations(merged: readonly Section[], language: Language): ReadonlyMap<string, string> {
  const side = language === 'zh' ? 0 : 1
  return new Map(merged.flatMap((section) => Object.entries(section).map(([key, pair]) => [key, pair[side]] as const)))
}

export const zh = mergeTranslations(sections, 'zh')
export const en = mergeTranslations(sections, 'en')
export const tables: Readonly<Record<Language, ReadonlyMap<string, string>>> = { zh, en }

/** For keys made of reason codes and other data: whether there is a text to show. */
export const hasText = (key: string): key is TextKey => zh.has(key)
