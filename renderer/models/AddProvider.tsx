/*
 * Lists the services that can be connected, in groups and narrowed by a search, and hands the id
 * of the picked one to `open`. The entries come from the catalog's providers, the presets and one
 * blank entry under a fresh id; a single word filter runs over them together before they are split
 * into groups. Nothing is saved here.
 */
import { useState } from 'react'

import { providerFamily } from '#contract/providers/families.ts'
import type { Provider } from '#contract/providers/provider.ts'

import type { Catalog } from '../common/useCatalog.ts'
import { SettingsBack, SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './AddProvider.module.css'
import { presets } from './presets.ts'

/**
 * The order here is the order of the sections, and a service appears only under a group named
 * here.
 */
const groups = ['common', 'local', 'gateway', 'fast', 'cloud', 'other'] as const

export interface AddProviderProps {
  catalog: Catalog
  open: (provider: string) => void
  onBack: () => void
}

/** Every service that can be connected. */
export function AddProvider({ catalog, open, onBack }: AddProviderProps) {
  const t = useT()
  const [query, setQuery] = useState('')
  // Made once by the state's initialiser, so the blank entry keeps its id, and with it its list
  // key, while the user types.
  const [newId] = useState(() => `custom-${crypto.randomUUID()}`)
  // An empty query splits into one empty word, which every text includes, so nothing is filtered
  // out. 'foo ba' needs both 'foo' and 'ba' somewhere in name or id, in either order.
  const words = query.toLowerCase().split(/\s+/)
  const own = Object.entries(presets).map(([id, { name, needsKey }]) => ({ id, name, group: needsKey ? 'other' as const : 'local' as const }))
  const services = [
    ...oneOfEachFamily(catalog.providers.filter(({ auth, available }) => auth !== 'custom' && auth !== 'oauth' && available)),
    ...own,
    { id: newId, name: t('models.ownService'), group: 'local' as const },
  ].filter(({ id, name }) => words.every((word) => `${name} ${id}`.toLowerCase().includes(word)))
  return (
    <SettingsPage>
      <SettingsBack label={t('models.back')} onClick={onBack} />
      <TextField
        autoFocus
        label={t('models.searchServices')}
        hideLabel
        type="search"
        placeholder={t('models.searchServices')}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      {groups.map((group) => {
        const members = services.filter((service) => service.group === group)
        return members.length > 0 && (
          <SettingsSection key={group} title={t(`models.group.${group}`)} bare>
            <ul className={styles['services']}>
              {members.map(({ id, name }) => (
                <li key={id}>
                  <button type="button" className={styles['service']} onClick={() => open(id)}>
                    <span aria-hidden className={styles['initial']}>{id === newId ? '+' : name.slice(0, 1)}</span>
                    {name}
                  </button>
                </li>
              ))}
            </ul>
          </SettingsSection>
        )
      })}
      {services.length === 0 && <p role="status" className={styles['none']}>{t('models.noService')}</p>}
    </SettingsPage>
  )
}

/** Of a service with several regions one is enough here, best the connected one; the others are chosen beside its key. */
function oneOfEachFamily(providers: readonly Provider[]): Provider[] {
  const chosen = new Map<string, Provider>()
  for (const provider of providers) {
    // A provider without a family counts under its own id.
    const key = providerFamily(provider.id)?.name ?? provider.id
    const known = chosen.get(key)
    // The first of a family stands until a configured one comes, and that one stays. With A not
    // configured but B and C configured, B replaces A and C is passed over; the Map still keeps
    // A's place in the order.
    if (!known || (!known.configured && provider.configured)) chosen.set(key, provider)
  }
  return [...chosen.values()]
}
