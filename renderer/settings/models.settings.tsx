import { useState } from 'react'

import { useCatalog } from '../common/useCatalog.ts'
import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { AddProvider } from '../models/AddProvider.tsx'
import { DefaultModels } from '../models/DefaultModels.tsx'
import { ProviderDetails } from '../models/ProviderDetails.tsx'
import { Providers } from '../models/Providers.tsx'
import { WebSearch } from '../webSearch/WebSearch.tsx'
import type { SettingsPageProps } from './sections.ts'

const PROVIDER = 'provider:'

/** Which services Bots think with. */
export function Page({ target }: SettingsPageProps) {
  const catalog = useCatalog()
  const [place, setPlace] = useState<{ provider?: string } | undefined>(() => (target?.startsWith(PROVIDER) ? { provider: target.slice(PROVIDER.length) } : undefined))
  const open = (provider: string): void => setPlace({ provider })
  const leave = (): void => setPlace(undefined)
  if (place?.provider) return <ProviderDetails key={place.provider} id={place.provider} catalog={catalog} open={open} onBack={leave} />
  if (place) return <AddProvider catalog={catalog} open={open} onBack={leave} />
  return (
    <SettingsPage>
      <DefaultModels catalog={catalog} open={open} />
      <Providers catalog={catalog} open={open} onAdd={() => setPlace({})} />
      <WebSearch />
    </SettingsPage>
  )
}
