import { createContext, useContext } from 'react'

import type { NetworkProxyConfig } from '#contract/app/network.ts'
import type { Settings, SettingsPatch } from '#contract/settings/settings.ts'

import type { Texts } from '../kit/texts.ts'
import type { ThemeSetting } from '../kit/theme.ts'

export interface SettingsContextValue extends Texts {
  /** Missing until the brain has told them once. */
  settings?: Settings
  /** Missing until the brain of this moment has told it. */
  network?: NetworkProxyConfig
  /** Resolves when the brain has saved the change; without a brain nothing happens. */
  update: (patch: SettingsPatch) => Promise<void>
  /** As set, "system" included. */
  theme: ThemeSetting
}

export const SettingsContext = createContext<SettingsContextValue | undefined>(undefined)

export function useSettings(): SettingsContextValue {
  const settings = useContext(SettingsContext)
  if (!settings) throw new Error('useSettings must be used inside SettingsProvider')
  return settings
}
