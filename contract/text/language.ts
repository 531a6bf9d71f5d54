export type Language = 'zh' | 'en'
export type LanguageSetting = 'system' | Language

/** What a language setting means on a system with this locale. */
export function resolveLanguage(setting: LanguageSetting, systemLocale: string): Language {
  if (setting !== 'system') return setting
  return systemLocale.toLowerCase().startsWith('zh') ? 'zh' : 'en'
}
