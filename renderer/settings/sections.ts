import type { ComponentType } from 'react'

import type { IconName } from '../kit/Icon.tsx'
import type { AvatarColor } from '../kit/tones.ts'
import type { SettingsSection } from '../shell/navigation.ts'
import { GeneralPage } from './GeneralPage.tsx'

interface Section {
  id: SettingsSection
  icon: IconName
  tone: AvatarColor
  Page: ComponentType
}

/** The pages of the settings, in the order of their list. */
export const sections = [{ id: 'general', icon: 'settings', tone: 'blue', Page: GeneralPage }] as const satisfies readonly Section[]
