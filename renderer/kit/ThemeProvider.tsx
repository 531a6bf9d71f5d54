import { type ReactNode, useLayoutEffect, useSyncExternalStore } from 'react'

import { onSystemDarkChange, readSystemDark, resolveTheme, type ThemeSetting } from './theme.ts'

/** Keeps the document's theme as the person set it, or as the system has it. */
export function ThemeProvider({ theme = 'system', children }: { theme?: ThemeSetting; children: ReactNode }) {
  const resolved = resolveTheme(theme, useSyncExternalStore(onSystemDarkChange, readSystemDark))
  useLayoutEffect(() => {
    const root = document.documentElement
    const found = root.getAttribute('data-theme')
    root.setAttribute('data-theme', resolved)
    return () => {
      if (found === null) root.removeAttribute('data-theme')
      else root.setAttribute('data-theme', found)
    }
  }, [resolved])
  return children
}
