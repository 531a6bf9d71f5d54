/*
 * Lists a Bot's website accounts in its permissions, and takes no room without any.
 */
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { AccountList } from '../secrets/AccountList.tsx'
import { useAccounts } from '../secrets/useAccounts.ts'

/** The accounts on websites that the Bot may use. */
export function BotAccounts({ botId }: { botId: string }) {
  const t = useT()
  const accounts = useAccounts(botId)
  // Also hides the section while loading; an error keeps it, so the list can report it.
  if (!accounts.items?.length && !accounts.error) return null
  return <SettingsSection title={t('credentials.title')}><AccountList accounts={accounts} /></SettingsSection>
}
