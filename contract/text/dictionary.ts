import type { Language } from './language.ts'
import type { Section } from './section.ts'
import { sections } from './sections.generated.ts'

type Keys<S> = S extends Section ? Extract<keyof S, string> : never

/** Every key that has a text. */
export type TextKey = Keys<(typeof sections)[number]>

function merge(side: 0 | 1): ReadonlyMap<string, string> {
  return new Map(sections.flatMap((section: Section) => Object.entries(section).map(([key, pair]) => [key, pair[side]] as const)))
}

export const zh = merge(0)
export const en = merge(1)
export const tables: Readonly<Record<Language, ReadonlyMap<string, string>>> = { zh, en }

/** For keys made of reason codes and other data: whether there is a text to show. */
export const hasText = (key: string): key is TextKey => zh.has(key)
