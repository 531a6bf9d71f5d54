import { createContext, useContext } from 'react'

import type { NetworkProxyConfig } from '#contract/app/network.ts'
import type { Settings, SettingsPatch } from '#contract/settings/settings.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { ThemeSetting } from '../kit/theme.ts'

export interface SettingsContextValue {
  /** Missing until the brain has told them once. */
  settings?: Settings
  /** Missing until the brain of this moment has told it. */
  network?: NetworkProxyConfig
  /** Resolves when the brain has saved the change; without a brain nothing happens. */
  update: (patch: SettingsPatch) => Promise<void>
  language: Language
  /** As set, "system" included. */
  theme: ThemeSetting
  t: Translator
}

export const SettingsContext = createContext<SettingsContextValue | undefined>(undefined)

export function useSettings(): SettingsContextValue {
  const settings = useContext(SettingsContext)
  if (!settings) throw new Error('useSettings must be used inside SettingsProvider')
  return settings
}

export const useT = (): Translator => useSettings().t
