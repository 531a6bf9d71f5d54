import sheet from './tokens.css?raw'

/** The sheet of design tokens as text, for what is painted outside the pages. */
export const tokens: string = sheet

/** The value of a token in one theme's block. */
export function themeToken(theme: 'light' | 'dark', name: string): string {
  const selector = theme === 'dark' ? '[data-theme="dark"]' : ':root[data-theme="light"]'
  const start = sheet.indexOf('{', sheet.indexOf(selector))
  const block = sheet.slice(start, sheet.indexOf('}', start))
  const value = new RegExp(`\\s${name}:([^;]*);`).exec(block)?.[1]
  if (value === undefined) throw new Error(`Missing window theme token: ${name}`)
  return value.trim()
}
