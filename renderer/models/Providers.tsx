/*
 * Lists the connected services as links to their pages and offers a way to add another. The rows,
 * the empty state and the error line all follow from the catalog, and nothing is kept here. The
 * short description under each name is made by a function that the page of a single service uses
 * too, so both places say the same.
 */
import type { Provider } from '#contract/providers/provider.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { Catalog } from '../common/useCatalog.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsLinkRow } from '../kit/settings/SettingsLinkRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { regionalName } from '../setup/regionalName.ts'

export interface ProvidersProps {
  catalog: Catalog
  open: (provider: string) => void
  onAdd: () => void
}

/** The services that answer, and the way to another one. */
export function Providers({ catalog, open, onAdd }: ProvidersProps) {
  const t = useT()
  // The catalog also holds providers without a connection; those are left out here.
  const connected = catalog.providers.filter(({ configured }) => configured)
  // Built once and placed either in the header, when something is connected, or in the empty
  // state, so it never appears twice.
  const add = (
    <Button variant="secondary" onClick={onAdd}>
      <Icon name="plus" size={14} />
      {t('models.add')}
    </Button>
  )
  // The empty state waits until loading has ended without an error, as before that no one knows
  // whether anything is connected. After an error, rows already known stay above the retry line.
  return (
    <SettingsSection title={t('models.configured')} action={connected.length > 0 && add}>
      {connected.map((provider) => (
        <SettingsLinkRow
          key={`${provider.id} ${provider.auth}`}
          icon={provider.auth === 'custom' ? 'server' : 'key'}
          tone={provider.auth === 'custom' ? 'teal' : 'violet'}
          label={regionalName(provider, t)}
          note={connectionNote(provider, t)}
          onClick={() => open(provider.id)}
        />
      ))}
      {connected.length === 0 && !catalog.loading && !catalog.error && (
        <SettingsEmpty icon="key" title={t('models.noConfigured')} body={t('models.noConfiguredNote')} action={add} />
      )}
      {catalog.error && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={catalog.reload}>{t('common.retry')}</Button>}>
          {t('models.loadFailed')}
        </SettingsLine>
      )}
    </SettingsSection>
  )
}

/** Where it is or with which key, and how much it offers. */
export function connectionNote({ auth, baseUrl, keyHint, modelCount }: Provider, t: Translator): string {
  // An own service is told by its address, the others by the hint of their saved key. If that is
  // missing, the filter drops it and the model count stands alone without a separator.
  return [
    auth === 'custom' ? baseUrl : keyHint && t('models.keySaved', { hint: keyHint }),
    t('models.count', { count: modelCount }),
  ].filter(Boolean).join(' · ')
}
