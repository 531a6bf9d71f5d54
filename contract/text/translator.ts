import { tables, type TextKey } from './dictionary.ts'
import type { Language } from './language.ts'

export type TextVariables = Readonly<Record<string, unknown>>
export type Translator = (key: TextKey, vars?: TextVariables) => string

export function createTranslator(language: Language): Translator {
  return (key, vars) => translate(key, vars, language)
}

function translate(key: string, vars: TextVariables | undefined, language: Language): string {
  const table = tables[language]
  const count = vars && Object.hasOwn(vars, 'count') ? vars['count'] : undefined
  const plural = typeof count === 'number' && table.has(`${key}.one`) ? `${key}.${pluralCategory(language, count)}` : key
  const template = table.get(plural) ?? table.get(key) ?? key
  if (!vars) return template
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string, at: number) => {
    if (!Object.hasOwn(vars, name)) return placeholder
    const value = String(vars[name])
    return language === 'zh' ? spaced(value, template[at - 1], template[at + placeholder.length]) : value
  })
}

const pluralRules: Readonly<Record<Language, Intl.PluralRules>> = {
  zh: new Intl.PluralRules('zh'),
  en: new Intl.PluralRules('en'),
}

export function pluralCategory(language: Language, count: number): Intl.LDMLPluralRule {
  return pluralRules[language].select(count)
}

/** Chinese sets a blank between Han characters and a Latin word or number that fills a placeholder. */
export function spaced(value: string, before: string | undefined, after: string | undefined): string {
  const front = before && isHan(before) && /^[A-Za-z0-9]/.test(value) ? ' ' : ''
  const back = after && isHan(after) && /[A-Za-z0-9]$/.test(value) ? ' ' : ''
  return `${front}${value}${back}`
}

const isHan = (character: string): boolean => /^\p{Script=Han}$/u.test(character)
