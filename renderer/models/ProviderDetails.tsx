/*
 * Puts together the page of one service, choosing the form by how the service is reached: a cloud
 * form, a key form or the form for an own server. Everything shown is derived from the id and the
 * catalog on each render, and only the open removal dialog is state. Changing the region is no
 * setting here but opens the page of another provider id. After a removal the page is left through
 * `onBack`.
 */
import { useState } from 'react'

import { providerFamily, providerPlan } from '#contract/providers/families.ts'

import type { Catalog } from '../common/useCatalog.ts'
import { Button } from '../kit/Button.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsHero } from '../kit/settings/SettingsHero.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsBack, SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { regionalName } from '../setup/regionalName.ts'
import { CloudForm } from './CloudForm.tsx'
import { CustomProviderForm } from './custom/CustomProviderForm.tsx'
import { KeyForm } from './KeyForm.tsx'
import { presets } from './presets.ts'
import { ProviderModels } from './ProviderModels.tsx'
import { connectionNote } from './Providers.tsx'
import { RemoveProvider } from './RemoveProvider.tsx'

export interface ProviderDetailsProps {
  /**
   * May name a provider the catalog does not hold yet, as with a preset or a freshly made id for
   * an own service.
   */
  id: string
  catalog: Catalog
  open: (provider: string) => void
  onBack: () => void
}

/** One service: how it is reached, and what it offers. */
export function ProviderDetails({ id, catalog, open, onBack }: ProviderDetailsProps) {
  const t = useT()
  const [leaving, setLeaving] = useState(false)
  const provider = catalog.providers.find((one) => one.id === id)
  // An id unknown to the catalog counts as an own service. That holds only once the catalog has
  // loaded, since before that every id may be unknown; the check for loading below keeps a
  // built-in provider from briefly getting the wrong form.
  const isOwn = provider ? provider.auth === 'custom' : true
  // Its form must not begin before it is known what is saved.
  if (catalog.loading) return null
  const models = catalog.models.filter((model) => model.provider === id)
  // Only regions the catalog really has are offered. The switch needs at least two of them, so a
  // provider without a family gets none.
  const regions = providerFamily(id)?.variants.filter((variant) => catalog.providers.some((one) => one.id === variant.id)) ?? []
  const plan = providerPlan(id)
  // A configured provider is titled by its regional name and can be removed. Otherwise the title
  // is the first found of preset name, catalog name and a general text, so a brand-new id gets the
  // last.
  return (
    <SettingsPage>
      <SettingsBack label={t('models.back')} onClick={onBack} />
      <SettingsHero
        icon={isOwn ? 'server' : 'key'}
        title={provider?.configured ? regionalName(provider, t) : presets[id]?.name ?? provider?.name ?? t('models.ownService')}
        note={provider?.configured ? connectionNote(provider, t) : provider?.baseUrl}
      >
        {provider?.configured && <Button variant="ghost" onClick={() => setLeaving(true)}>{t('models.remove')}</Button>}
      </SettingsHero>
      {provider && !isOwn && (
        <SettingsSection title={t('models.connection')} action={regions.length > 1 && (
          <SegmentedControl
            label={t('models.region')}
            options={regions.map(({ id: value, region }) => ({ value, label: t(`models.region.${region}`) }))}
            value={id}
            onValueChange={open}
          />
        )}>
          {plan && <SettingsLine>{t('models.planKey', { plan: plan.name })}</SettingsLine>}
          {provider.auth === 'cloud' ? <CloudForm id={id} configured={provider.configured} /> : <KeyForm provider={provider} />}
        </SettingsSection>
      )}
      {isOwn && <CustomProviderForm id={id} isSaved={provider?.configured === true} />}
      {provider?.configured && !isOwn && <ProviderModels provider={provider} models={models} />}
      {leaving && provider && <RemoveProvider provider={provider} close={() => setLeaving(false)} onRemoved={onBack} />}
    </SettingsPage>
  )
}
