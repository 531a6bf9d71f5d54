import { themeToken } from '#contract/design/tokens.ts'

export interface WindowColors {
  background: string
  /** Of the strip that the system draws the window's controls on. */
  color: string
  symbolColor: string
}

export function windowColors(dark: boolean): WindowColors {
  const theme = dark ? 'dark' : 'light'
  return {
    background: themeToken(theme, '--bg'),
    color: themeToken(theme, '--side'),
    symbolColor: themeToken(theme, '--text'),
  }
}
