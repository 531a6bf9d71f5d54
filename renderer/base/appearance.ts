/*
 * Keeps language and theme in localStorage as one JSON object, for use before the settings are
 * read. Reading accepts only a complete and known pair, and both functions go on without storage
 * when it throws.
 */
import type { Settings } from '#contract/settings/settings.ts'

export type Appearance = Pick<Settings, 'language' | 'theme'>

const KEY = 'veskbot.appearance'

const languages: readonly Appearance['language'][] = ['system', 'zh', 'en']
const themes: readonly Appearance['theme'][] = ['system', 'light', 'dark']

/** The last language and theme, for the frames before any settings arrive. */
export function readAppearance(): Appearance {
  const fallback: Appearance = { language: 'system', theme: 'system' }
  try {
    const saved: unknown = JSON.parse(localStorage.getItem(KEY) ?? 'null')
    // Just {"language":"en"} has one key and gives the fallback; a missing entry parses to null
    // and does too.
    if (typeof saved !== 'object' || !saved || Object.keys(saved).length !== 2) return fallback
    const language = languages.find((name) => 'language' in saved && saved.language === name)
    const theme = themes.find((name) => 'theme' in saved && saved.theme === name)
    return language && theme ? { language, theme } : fallback
  } catch {
    return fallback
  }
}

export function writeAppearance({ language, theme }: Appearance): void {
  try {
    // Picks the two fields by name, since a third key would make readAppearance refuse the entry.
    localStorage.setItem(KEY, JSON.stringify({ language, theme }))
  } catch {
    // The next start then begins with the system's.
  }
}
