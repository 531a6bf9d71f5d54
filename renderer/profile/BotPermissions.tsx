import { useT } from '../kit/texts.ts'
import { Grants } from '../permissions/Grants.tsx'
import { PermissionSections } from '../permissions/PermissionSections.tsx'
import { usePermissions } from '../permissions/usePermissions.ts'
import { BotAccounts } from './BotAccounts.tsx'
import styles from './BotPermissions.module.css'
import { BotSecrets } from './BotSecrets.tsx'

/** What one Bot may do: as everybody, until it has a setting of its own. */
export function BotPermissions({ botId }: { botId: string }) {
  const t = useT()
  const state = usePermissions(botId)
  return (
    <>
      <p className={styles['note']}>{t('panel.permissionsNote')}</p>
      <PermissionSections state={state} />
      <BotSecrets botId={botId} />
      <BotAccounts botId={botId} />
      <Grants botId={botId} />
    </>
  )
}
