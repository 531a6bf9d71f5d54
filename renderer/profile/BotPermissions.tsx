/*
 * Shows the permissions tab of one Bot. An image Bot gets a single category, that of reading
 * messages, while others get the full sections with connections, secrets, accounts and sandbox
 * exceptions. Grants and the link to the activity log close the tab for both.
 */
import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { useSettings } from '../base/settings.ts'
import { TargetConnections } from '../connections/TargetConnections.tsx'
import { SettingsLinkRow } from '../kit/settings/SettingsLinkRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { CategoryRow } from '../permissions/CategoryRow.tsx'
import { Grants } from '../permissions/Grants.tsx'
import { PermissionError } from '../permissions/PermissionError.tsx'
import { PermissionSections } from '../permissions/PermissionSections.tsx'
import { SandboxExceptions } from '../permissions/SandboxExceptions.tsx'
import { sandboxExceptions } from '../permissions/sandboxExceptions.ts'
import { usePermissions } from '../permissions/usePermissions.ts'
import { BotAccounts } from './BotAccounts.tsx'
import styles from './BotPermissions.module.css'
import { BotSecrets } from './BotSecrets.tsx'
import { useBotFolders } from './useBotFolders.ts'

/** What one Bot may do: as everybody, until it has a setting of its own. */
export function BotPermissions({ bot: { id: botId, name, category } }: { bot: Bot }) {
  const { settings, t } = useSettings()
  const { openAudit } = useNavigation()
  // One state for whichever rows are shown below, loaded for this Bot's id.
  const state = usePermissions(botId)
  const folders = useBotFolders(botId)
  // Until the folders are known there are no exceptions to list, and the section stays away
  // instead of showing an empty frame.
  const exceptions = folders ? sandboxExceptions(settings, t, folders) : []
  // Decides both the note on top and the set of sections.
  const makesImages = category === 'image'
  // The image branch places the permission error itself, since it shows a lone category row in
  // place of the full sections.
  return (
    <>
      <p className={styles['note']}>{t(makesImages ? 'panel.imageOnly' : 'panel.permissionsNote', { name })}</p>
      {makesImages ? (
        <>
          <PermissionError state={state} />
          <SettingsSection title={t('permissions.sharing')}><CategoryRow category="read_messages" state={state} /></SettingsSection>
        </>
      ) : (
        <>
          <PermissionSections state={state} />
          <TargetConnections target={{ kind: 'bot', id: botId }} />
          <BotSecrets botId={botId} />
          <BotAccounts botId={botId} />
          {exceptions.length > 0 && <SandboxExceptions exceptions={exceptions} />}
        </>
      )}
      <Grants botId={botId} />
      <SettingsSection title={t('panel.activityTitle')}>
        <SettingsLinkRow icon="audit" tone="teal" label={t('panel.activity')} onClick={() => openAudit(botId)} />
      </SettingsSection>
    </>
  )
}
