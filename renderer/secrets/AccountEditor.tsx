/*
 * A form in a dialog for adding an account to sign in with or changing an existing one. Stored
 * sign-in details are never filled in: their fields start empty, and saving sends only those that
 * were typed. All texts share one state object, with the chosen Bots and the wish to remove codes
 * beside it. Saving builds the request from these and closes the dialog once it succeeds; a
 * failure appears in the dialog with the input intact.
 */
import { type ComponentProps, type FormEvent, useId, useState } from 'react'

import type { Credential } from '#contract/credentials/credential.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspace } from '../base/workspace.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import { accountError } from './accountError.ts'
import { BotChoice } from './BotChoice.tsx'
import styles from './SecretEditor.module.css'
import { siteLabel } from './siteLabel.ts'

/**
 * Handed to BotChoice, which stops further choices once that many are made.
 */
const MOST_BOTS = 500

/** Adds an account or changes one. What is left empty of how it signs in stays as it is. */
export function AccountEditor({ account, close }: { account: Credential | undefined; close: () => void }) {
  const t = useT()
  const formId = useId()
  const { peer } = useRpc()
  const main = useWorkspace((workspace) => workspace.bots.find(({ isMain }) => isMain)?.id)
  const { busy, error, run } = useAction()
  const [texts, setTexts] = useState({ site: account?.site ?? '', username: '', password: '', totp: '', label: account?.label ?? '' })
  // A new account starts with the main Bot chosen, or with none if there is no main Bot. This is
  // read once, so a main Bot that appears later isn't added.
  const [botIds, setBotIds] = useState<readonly string[]>(account?.botIds ?? (main ? [main] : []))
  const [removesCodes, setRemovesCodes] = useState(false)
  const { site, username, password, totp, label } = texts
  // An existing account needs only its site, since empty fields mean no change. A new one needs a
  // user and a password as well; codes are optional.
  const isComplete = site.trim() !== '' && (account !== undefined || (username.trim() !== '' && password !== ''))

  const save = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    if (!isComplete) return
    // Empty fields are left out rather than sent as empty texts. Typing only a new password for an
    // existing account yields just { password }, while ticking the box sends totp as null and
    // overrides whatever was typed there. Trimming only decides whether the user and the codes are
    // sent; they go out as typed.
    const signIn = { ...(username.trim() && { username }), ...(password && { password }), ...(removesCodes ? { totp: null } : totp.trim() && { totp }) }
    // Without a name of the person's the account goes on being called by its user.
    const named = label.trim() && label !== account?.label ? { label } : {}
    if (await run(() => requirePeer(peer).call('credentials.save', { ...(account && { id: account.id }), site, ...signIn, ...named, botIds: [...botIds] }), accountError)) close()
  }
  // Gives what the fields have in common. Props written after the spread replace these, as the
  // password fields do with autoComplete, so the spread has to come first.
  const field = (name: keyof typeof texts): Pick<ComponentProps<typeof TextField>, 'label' | 'value' | 'disabled' | 'spellCheck' | 'autoComplete' | 'onChange'> => ({
    label: t(`credentials.${name}`), value: texts[name], disabled: busy, spellCheck: false, autoComplete: 'off',
    onChange: ({ target }) => setTexts((now) => ({ ...now, [name]: target.value })),
  })
  // The hint that an empty field keeps what is stored. It is undefined for a new account, where
  // spreading it adds nothing; the field for codes shows it only if codes are stored.
  const kept = account && { placeholder: t('credentials.keepHint') }
  return (
    <Overlay
      narrow
      title={account ? siteLabel(account.site) : t('credentials.add')}
      icon="user"
      tone="blue"
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={<Button type="submit" form={formId} loading={busy} disabled={!peer || !isComplete}>{t('credentials.save')}</Button>}
    >
      <form id={formId} noValidate className={styles['form']} onSubmit={(event) => void save(event)}>
        <TextField {...field('site')} data-dialog-initial-focus maxLength={2048} placeholder="example.com" />
        <TextField {...field('username')} {...kept} maxLength={500} />
        <TextField {...field('password')} {...kept} type="password" autoComplete="new-password" maxLength={1000} />
        <TextField {...field('totp')} {...(account?.hasTotp && kept)} type="password" autoComplete="new-password" maxLength={4096} disabled={busy || removesCodes} description={t('credentials.totpHint')} />
        {account?.hasTotp && (
          <label className={styles['check']}>
            <input type="checkbox" checked={removesCodes} disabled={busy} onChange={({ target }) => setRemovesCodes(target.checked)} />
            {t('credentials.totpRemove')}
          </label>
        )}
        <TextField {...field('label')} maxLength={200} description={t('credentials.labelHint')} />
        <div className={styles['bots']}>
          <span aria-hidden>{t('credentials.bots')}</span>
          <BotChoice label={t('credentials.bots')} chosen={botIds} most={MOST_BOTS} disabled={busy} onChange={setBotIds} />
        </div>
      </form>
    </Overlay>
  )
}
