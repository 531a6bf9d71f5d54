import { useState } from 'react'

import { useCatalog } from '../common/useCatalog.ts'
import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { AddProvider } from '../models/AddProvider.tsx'
import { DefaultModel } from '../models/DefaultModel.tsx'
import { Providers } from '../models/Providers.tsx'

/** Which services Bots think with. */
export function Page() {
  const catalog = useCatalog()
  const [adding, setAdding] = useState(false)
  if (adding) return <AddProvider onDone={() => setAdding(false)} />
  return (
    <SettingsPage>
      <DefaultModel catalog={catalog} />
      <Providers catalog={catalog} onAdd={() => setAdding(true)} />
    </SettingsPage>
  )
}
