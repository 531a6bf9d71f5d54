import type { Language } from './language.ts'

export type TextVariables = Readonly<Record<string, unknown>>

/** Puts values into the placeholders of a template, such as "{name}". One without a value stays as it is. */
export function fill(template: string, vars: TextVariables, language: Language): string {
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string, at: number) => {
    if (!Object.hasOwn(vars, name)) return placeholder
    const value = String(vars[name])
    return language === 'zh' ? spaced(value, template[at - 1], template[at + placeholder.length]) : value
  })
}

/** Chinese sets a blank between Han characters and a Latin word or number that fills a placeholder. */
export function spaced(value: string, before: string | undefined, after: string | undefined): string {
  const front = before && isHan(before) && /^[A-Za-z0-9]/.test(value) ? ' ' : ''
  const back = after && isHan(after) && /[A-Za-z0-9]$/.test(value) ? ' ' : ''
  return `${front}${value}${back}`
}

const isHan = (character: string): boolean => /^\p{Script=Han}$/u.test(character)
