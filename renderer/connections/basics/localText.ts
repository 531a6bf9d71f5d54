import type { Language } from '#contract/text/language.ts'

const SEPARATOR = ' / '
const CJK = /[\u3000-\u303F\u3400-\u9FFF\uF900-\uFAFF\uFF00-\uFFEF]/
const ENDS_IN_CJK = new RegExp(`${CJK.source}$`)

/** The half of a text that holds it in Chinese and in English, with " / " between them. */
export function localText(text: string | undefined, language: Language): string {
  const whole = text?.trim() ?? ''
  for (let at = whole.indexOf(SEPARATOR); at >= 0; at = whole.indexOf(SEPARATOR, at + SEPARATOR.length)) {
    const first = whole.slice(0, at).trim()
    const second = whole.slice(at + SEPARATOR.length).trim()
    if (second && CJK.test(first) && !CJK.test(second)) return language === 'zh' ? first : second
    if (first && !CJK.test(first) && CJK.test(second) && !second.includes(SEPARATOR)) return language === 'zh' ? second : first
  }
  const [first, second, ...rest] = whole.split(SEPARATOR)
  return first !== undefined && first === second && rest.length === 0 ? first : whole
}

/** Around a name that ends in Chinese no blank is set. */
export const guideLinkKey = (name: string) => (ENDS_IN_CJK.test(name) ? 'connections.drawer.prepLinkCjk' : 'connections.drawer.prepLink')
