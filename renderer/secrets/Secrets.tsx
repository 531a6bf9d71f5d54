/*
 * Lists the person's secrets and opens the dialogs that add, change or delete one. The rows come
 * from useSecrets, which reads again when the brain tells of a change, so the dialogs hand no
 * result back to the list. Two states hold what each dialog is about, and closing a dialog resets
 * its own.
 */
import { useState } from 'react'

import type { UserSecretMeta } from '#contract/secrets/secret.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspace } from '../base/workspace.ts'
import { ConfirmDelete } from '../common/ConfirmDelete.tsx'
import { messageDateTime } from '../common/timeLabels.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useTexts } from '../kit/texts.ts'
import { SecretEditor } from './SecretEditor.tsx'
import { secretError } from './secretError.ts'
import { SecretName } from './SecretName.tsx'
import { useSecrets } from './useSecrets.ts'

/** The values that commands may use by name. What they are never comes back. One may be opened from the start. */
export function Secrets({ initialSecret }: { initialSecret?: string | undefined }) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const bots = useWorkspace((workspace) => workspace.bots)
  const { items, error, reload } = useSecrets()
  // Undefined means that nobody has chosen yet and initialSecret still decides; 'none' means
  // closed. If closing set undefined instead, the initial secret would open again at once.
  const [chosen, setEditing] = useState<UserSecretMeta | 'new' | 'none' | undefined>(initialSecret === undefined ? 'none' : undefined)
  // Until the items are there this is 'none', so the initial secret opens once the list arrives. A
  // name that is not in the list opens nothing.
  const editing = chosen ?? items?.find(({ name }) => name === initialSecret) ?? 'none'
  // Holds the secret as it was when the button was pressed, and its revision goes along as
  // expectedRevision.
  const [deleting, setDeleting] = useState<UserSecretMeta>()
  // Shown beside the title when there are secrets and in the empty notice when there are none;
  // while the first read runs it is in neither place.
  const add = (
    <Button variant="secondary" disabled={!peer} onClick={() => setEditing('new')}>
      <Icon name="plus" size={14} />
      {t('connectors.secrets.new')}
    </Button>
  )
  // An assignment may name a Bot that the workspace does not list; it then reads as unknown
  // instead of being dropped.
  const usersOf = ({ assignment }: UserSecretMeta): string =>
    assignment.kind === 'all'
      ? t('connectors.secrets.assignment.all')
      : assignment.bots.map((id) => bots.find((bot) => bot.id === id)?.name ?? t('connectors.unknownBot')).join(t('connectors.secrets.listSeparator'))
  // A missing value comes first, so such a secret shows no time of use even if it has one.
  const usedAt = ({ hasValue, lastUsedAt }: UserSecretMeta): string => {
    if (!hasValue) return t('connectors.secrets.noValue')
    return lastUsedAt === null ? t('connectors.secrets.neverUsed') : t('connectors.secrets.lastUsedAt', { time: messageDateTime(new Date(lastUsedAt), language) })
  }
  // Empty parts of the note are filtered out, so a secret without a description reads 'Vesk ·
  // Never used' with no separator in front. After a failed reload the known rows stay above the
  // error line.
  return (
    <SettingsSection title={t('connectors.secrets')} action={!!items?.length && add}>
      {items?.map((secret) => (
        <SettingsRow
          key={secret.name}
          icon="key"
          tone="violet"
          label={<SecretName name={secret.name} />}
          note={[secret.description, usersOf(secret), usedAt(secret)].filter(Boolean).join(' · ')}
        >
          <Button variant="ghost" aria-label={t('connectors.secrets.editNamed', { name: secret.name })} disabled={!peer} onClick={() => setEditing(secret)}>
            {t('connectors.secrets.edit')}
          </Button>
          <Button variant="ghost" aria-label={t('connectors.secrets.deleteNamed', { name: secret.name })} disabled={!peer} onClick={() => setDeleting(secret)}>
            {t('connectors.secrets.deleteButton')}
          </Button>
        </SettingsRow>
      ))}
      {items?.length === 0 && !error && (
        <SettingsEmpty icon="key" title={t('connectors.secrets.empty')} body={t('connectors.secrets.emptyHint')} action={add} />
      )}
      {error && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>
          {t('connectors.secrets.loadError')}
        </SettingsLine>
      )}
      {editing !== 'none' && <SecretEditor secret={editing === 'new' ? undefined : editing} close={() => setEditing('none')} />}
      {deleting && (
        <ConfirmDelete
          title={t('connectors.secrets.delete', { name: deleting.name })}
          note={t('connectors.secrets.deleteConfirm')}
          label={t('connectors.secrets.deleteButton')}
          remove={() => requirePeer(peer).call('secrets.delete', { name: deleting.name, expectedRevision: deleting.revision })}
          describe={secretError}
          close={() => setDeleting(undefined)}
        />
      )}
    </SettingsSection>
  )
}
