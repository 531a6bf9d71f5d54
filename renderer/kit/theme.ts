/**
 * Turns the theme setting into light or dark, where only 'system' looks at the system's
 * preference, and lets callers read and follow that preference.
 */
export type ThemeSetting = 'system' | 'light' | 'dark'
export type Theme = 'light' | 'dark'

export function resolveTheme(setting: ThemeSetting, systemDark: boolean): Theme {
  if (setting !== 'system') return setting
  return systemDark ? 'dark' : 'light'
}

const systemDark = window.matchMedia('(prefers-color-scheme: dark)')

export const readSystemDark = (): boolean => systemDark.matches

/**
 * The listener gets no value and has to call readSystemDark; the returned function unsubscribes
 * it.
 */
export function onSystemDarkChange(listener: () => void): () => void {
  systemDark.addEventListener('change', listener)
  return () => systemDark.removeEventListener('change', listener)
}
