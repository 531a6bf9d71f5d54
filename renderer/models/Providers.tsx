import { useState } from 'react'

import type { Provider } from '#contract/providers/provider.ts'

import type { Catalog } from '../common/useCatalog.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { regionalName } from '../setup/regionalName.ts'
import { RemoveProvider } from './RemoveProvider.tsx'

/** The services that answer, and the way to another one. */
export function Providers({ catalog, onAdd }: { catalog: Catalog; onAdd: () => void }) {
  const t = useT()
  const [leaving, setLeaving] = useState<Provider>()
  const connected = catalog.providers.filter(({ configured }) => configured)
  const add = (
    <Button variant="secondary" onClick={onAdd}>
      <Icon name="plus" size={14} />
      {t('models.add')}
    </Button>
  )
  return (
    <SettingsSection title={t('models.configured')} action={connected.length > 0 && add}>
      {connected.map((provider) => {
        const { id, auth, keyHint, baseUrl, modelCount } = provider
        const name = regionalName(provider, t)
        return (
          <SettingsRow
            key={`${id} ${auth}`}
            icon={auth === 'custom' ? 'server' : 'key'}
            tone={auth === 'custom' ? 'teal' : 'violet'}
            label={name}
            note={[
              auth === 'custom' ? baseUrl : keyHint && t('models.keySaved', { hint: keyHint }),
              t(modelCount === 1 ? 'models.count.one' : 'models.count', { count: modelCount }),
            ].filter(Boolean).join(' · ')}
          >
            <Button variant="ghost" aria-label={t('models.removeNamed', { name })} onClick={() => setLeaving(provider)}>{t('models.remove')}</Button>
          </SettingsRow>
        )
      })}
      {connected.length === 0 && !catalog.loading && !catalog.error && (
        <SettingsEmpty icon="key" title={t('models.noConfigured')} body={t('models.noConfiguredNote')} action={add} />
      )}
      {catalog.error && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={catalog.reload}>{t('common.retry')}</Button>}>
          {t('setup.failed')}
        </SettingsLine>
      )}
      {leaving && <RemoveProvider provider={leaving} close={() => setLeaving(undefined)} />}
    </SettingsSection>
  )
}
