import type { ComponentType } from 'react'

import type { SettingsSection, SettingsTarget } from '../base/navigation.ts'
import type { IconName } from '../kit/Icon.tsx'
import type { AvatarColor } from '../kit/tones.ts'
import { pages as found } from './pages.generated.ts'

export interface SettingsPageProps {
  /** What the page brings into view. */
  target?: SettingsTarget | undefined
}

const pages: Readonly<Partial<Record<SettingsSection, ComponentType<SettingsPageProps>>> & { general: ComponentType }> = found

interface Look {
  id: SettingsSection
  icon: IconName
  tone: AvatarColor
}

const looks = [
  { id: 'general', icon: 'settings', tone: 'blue' },
  { id: 'models', icon: 'key', tone: 'violet' },
  { id: 'permissions', icon: 'shield', tone: 'orange' },
  { id: 'computer', icon: 'hand', tone: 'pink' },
  { id: 'routines', icon: 'clock', tone: 'amber' },
  { id: 'remote', icon: 'phone', tone: 'teal' },
  { id: 'browser', icon: 'globe', tone: 'blue' },
] as const satisfies readonly Look[]

/** The sections that have a page, in the order of their list. */
export const sections = looks.filter(({ id }) => pages[id])

export function sectionPage(section: SettingsSection) {
  const look = sections.find(({ id }) => id === section) ?? looks[0]
  return { ...look, Page: pages[look.id] ?? pages.general }
}
