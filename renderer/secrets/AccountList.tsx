/*
 * Lists accounts as settings rows, with room for the caller's own note and buttons on each. It
 * holds no state: the accounts, the error and the functions to read again or further all come from
 * useAccounts through the caller. Rows already read stay visible beside an error.
 */
import type { ReactNode } from 'react'

import type { Credential } from '#contract/credentials/credential.ts'

import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { useT } from '../kit/texts.ts'
import { siteLabel } from './siteLabel.ts'
import type { useAccounts } from './useAccounts.ts'

export interface AccountListProps {
  /**
   * Has to be the whole result of useAccounts, because retrying and loading more are called from
   * here.
   */
  accounts: ReturnType<typeof useAccounts>
  /** What else is said of an account. */
  note?: (account: Credential) => string
  /**
   * Rendered inside the account's row; without it the rows can only be read.
   */
  actions?: (account: Credential) => ReactNode
}

/** Accounts by their sites, as far as they were read. */
export function AccountList({ accounts: { items, hasMore, error, reload, more }, note, actions }: AccountListProps) {
  // In the notes below, parts that are false, undefined or empty drop out before joining, so an
  // account without codes and without a note shows its site alone, with no stray separator.
  const t = useT()
  return (
    <>
      {items?.map((account) => (
        <SettingsRow
          key={account.id}
          icon="user"
          tone="blue"
          label={account.label}
          note={[siteLabel(account.site), account.hasTotp && t('credentials.totpEnabled'), note?.(account)].filter(Boolean).join(' · ')}
        >
          {actions?.(account)}
        </SettingsRow>
      ))}
      {error && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>
          {t('credentials.loadError')}
        </SettingsLine>
      )}
      {hasMore && <SettingsLine action={<Button variant="ghost" onClick={more}>{t('credentials.loadMore')}</Button>} />}
    </>
  )
}
