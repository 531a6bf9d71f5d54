import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { NetworkProxy } from '../network/NetworkProxy.tsx'
import { AppearanceSection } from './AppearanceSection.tsx'
import { CommandLimit } from './CommandLimit.tsx'
import { DataSection } from './DataSection.tsx'
import type { SettingsPageProps } from './sections.ts'
import { StartupSection } from './StartupSection.tsx'

export function Page({ target }: SettingsPageProps) {
  return (
    <SettingsPage>
      <AppearanceSection />
      <StartupSection />
      <NetworkProxy focus={target === 'network-proxy'} />
      <CommandLimit />
      <DataSection />
    </SettingsPage>
  )
}
