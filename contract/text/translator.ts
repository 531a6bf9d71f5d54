/*
 * Turns a text key into a sentence in one language: createTranslator fixes the language, translate
 * picks the template, with a singular form where there is one, and fill sets in the values.
 */
import { tables, type TextKey } from './dictionary.ts'
import { fill, type TextVariables } from './fill.ts'
import type { Language } from './language.ts'

export type Translator = (key: TextKey, vars?: TextVariables) => string

export function createTranslator(language: Language): Translator {
  return (key, vars) => translate(key, vars, language)
}

function translate(key: string, vars: TextVariables | undefined, language: Language): string {
  const table = tables[language]
  const count = vars && Object.hasOwn(vars, 'count') ? vars['count'] : undefined
  // In English a count of 1 picks key.one and 3 asks for key.other.
  const plural = typeof count === 'number' && table.has(`${key}.one`) ? `${key}.${pluralCategory(language, count)}` : key
  // A missing plural form falls back to the plain key, and a key without any text is shown itself.
  const template = table.get(plural) ?? table.get(key) ?? key
  return vars ? fill(template, vars, language) : template
}

const pluralRules: Readonly<Record<Language, Intl.PluralRules>> = {
  zh: new Intl.PluralRules('zh'),
  en: new Intl.PluralRules('en'),
}

export function pluralCategory(language: Language, count: number): Intl.LDMLPluralRule {
  return pluralRules[language].select(count)
}
