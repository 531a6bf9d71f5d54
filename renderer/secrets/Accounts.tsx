/*
 * The settings section for website accounts: it lists them, names the Bots that may use each, and
 * opens the dialogs to add, edit or delete. The accounts come from useAccounts and the Bots' names
 * from the workspace. Two pieces of state decide which dialog is open, and closing one sets its
 * state back to undefined.
 */
import { useState } from 'react'

import type { Credential } from '#contract/credentials/credential.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspace } from '../base/workspace.ts'
import { ConfirmDelete } from '../common/ConfirmDelete.tsx'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { AccountEditor } from './AccountEditor.tsx'
import { accountError } from './accountError.ts'
import { AccountList } from './AccountList.tsx'
import { siteLabel } from './siteLabel.ts'
import { useAccounts } from './useAccounts.ts'

/** How the person signs in to websites, for the Bots that may. */
export function Accounts() {
  const t = useT()
  const { peer } = useRpc()
  const bots = useWorkspace((workspace) => workspace.bots)
  const accounts = useAccounts()
  const { items, error } = accounts
  // Three cases in one value: undefined keeps the editor closed, 'new' opens it empty, and an
  // account opens it for changing that one.
  const [editing, setEditing] = useState<Credential | 'new'>()
  // Holds the whole account, not just its id, as the dialog names its site and label.
  const [deleting, setDeleting] = useState<Credential>()
  // Used in two places that exclude each other: in the section's head once there are accounts, and
  // in the empty state when the list was read and has none.
  const add = (
    <Button variant="secondary" disabled={!peer} onClick={() => setEditing('new')}>
      <Icon name="plus" size={14} />
      {t('credentials.add')}
    </Button>
  )
  // Ids without a Bot in the workspace are skipped. If one of two Bots is gone, only the other is
  // named; if none is left, the empty text gives way to the one for no Bots.
  const usersOf = ({ botIds }: Credential): string =>
    botIds.flatMap((id) => bots.find((bot) => bot.id === id)?.name ?? []).join(t('connectors.secrets.listSeparator')) || t('credentials.noBots')
  return (
    <SettingsSection title={t('credentials.title')} action={!!items?.length && add}>
      <AccountList
        accounts={accounts}
        note={usersOf}
        actions={(account) => (
          <>
            <Button variant="ghost" aria-label={t('credentials.editNamed', { name: account.label })} disabled={!peer} onClick={() => setEditing(account)}>{t('credentials.edit')}</Button>
            <Button variant="ghost" aria-label={t('credentials.deleteNamed', { name: account.label })} disabled={!peer} onClick={() => setDeleting(account)}>{t('credentials.delete')}</Button>
          </>
        )}
      />
      {items?.length === 0 && !error && <SettingsEmpty icon="user" title={t('credentials.emptyTitle')} body={t('credentials.intro')} action={add} />}
      {editing && <AccountEditor account={editing === 'new' ? undefined : editing} close={() => setEditing(undefined)} />}
      {deleting && (
        <ConfirmDelete
          title={t('credentials.deleteTitle', { site: siteLabel(deleting.site) })}
          note={t('credentials.deleteConfirm', { label: deleting.label })}
          label={t('connectors.secrets.deleteButton')}
          remove={() => requirePeer(peer).call('credentials.delete', { id: deleting.id })}
          describe={accountError}
          close={() => setDeleting(undefined)}
        />
      )}
    </SettingsSection>
  )
}
