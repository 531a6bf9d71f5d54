/*
 * Lists the secrets assigned to one Bot and links to the settings where they are managed. The hook
 * is not told of a Bot, so its list is narrowed down here.
 */
import { isAssigned } from '#contract/secrets/secret.ts'

import { useNavigation } from '../base/navigation.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { SecretName } from '../secrets/SecretName.tsx'
import { useSecrets } from '../secrets/useSecrets.ts'

/** The secrets that the Bot's commands may ask for. */
export function BotSecrets({ botId }: { botId: string }) {
  const t = useT()
  const { openSettings } = useNavigation()
  // The empty default stands in while nothing is loaded.
  const { items = [], error, reload } = useSecrets()
  const own = items.filter((secret) => isAssigned(secret, botId))
  // Hidden when the Bot has no secrets, and also while they load. After an error it shows even
  // with an empty list, or the retry button would be out of reach.
  if (own.length === 0 && !error) return null
  return (
    <SettingsSection title={t('connectors.secrets')} action={<Button variant="ghost" onClick={() => openSettings('permissions')}>{t('profile.manageSecrets')}</Button>}>
      {own.map(({ name, description }) => <SettingsRow key={name} icon="key" tone="violet" label={<SecretName name={name} />} note={description} />)}
      {error && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>
          {t('connectors.secrets.loadError')}
        </SettingsLine>
      )}
    </SettingsSection>
  )
}
