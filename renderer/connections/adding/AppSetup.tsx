/*
 * Connects one built-in app from a dialog by sending the chosen mode and any credentials in a
 * single apps.connect call. The chosen mode decides which fields appear, and flags derived from it
 * on each render also gate the button and the request. Failures come back as an error key from
 * useConnectorAction and are shown in the dialog, while a returned connector is handed to the
 * connected callback. The key stays in this component's state and is emptied on submit and on a
 * mode change.
 */
import { useState } from 'react'

import type { BuiltinApp } from '#contract/connectors/apps.ts'
import type { Connector } from '#contract/connectors/connector.ts'

import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useTexts } from '../../kit/texts.ts'
import { ConnectionTile } from '../access/ConnectionTile.tsx'
import { Hero } from '../details/Hero.tsx'
import { guideLinkKey } from '../basics/localText.ts'
import { SecretInput } from '../basics/SecretInput.tsx'
import { useConnectorAction } from '../basics/useConnectorAction.ts'
import styles from './adding.module.css'
import { Abilities } from './ImportReview.tsx'

/**
 * In milliseconds, so 11 minutes. It goes to run next to the callback; the call itself gets only
 * the signal.
 */
const CONNECT_MS = 660_000

export interface AppSetupProps {
  app: BuiltinApp
  close: () => void
  changed: () => void
  connected: (connector: Connector) => void
}

/** Connects one of the apps that need no configuration. */
export function AppSetup({ app, close, changed, connected }: AppSetupProps) {
  const { t, language } = useTexts()
  const { run, busy, error, disabled } = useConnectorAction(changed)
  // An app without modes gives undefined here, so no mode is found below and the button stays
  // disabled.
  const [modeId, setModeId] = useState(app.modes[0]?.id)
  const [key, setKey] = useState('')
  const [email, setEmail] = useState('')
  const mode = app.modes.find(({ id }) => id === modeId)
  const takesKey = mode?.auth === 'bearer'
  // Such a password is shown in four groups of four.
  const isAppPassword = app.id === 'gmail' && modeId === 'app-password'
  // An app password typed as "abcd efgh ijkl mnop" becomes 16 characters. Other keys lose only the
  // white space at their ends.
  const token = isAppPassword ? key.replaceAll(' ', '') : key.trim()
  // Checks the shape only: text on both sides of a single @ without white space, and exactly 16
  // letters or digits. Outside the app-password mode this is false and blocks nothing.
  const isWrongPassword = isAppPassword && !(/^[^\s@]+@[^\s@]+$/.test(email.trim()) && /^[A-Za-z\d]{16}$/.test(token))
  // Being a const built from the const mode, this also narrows mode: after the early return in
  // connect, mode.id compiles without another check.
  const isIncomplete = !mode || !app.supported || (takesKey && !token) || isWrongPassword
  const name = app.name[language]

  const connect = async (): Promise<void> => {
    if (isIncomplete) return
    // Empties the field before the request starts. The token of this render is already captured by
    // the closure, so it is still sent, but after a failure the key has to be entered again.
    setKey('')
    const answer = await run(
      (peer, signal) =>
        peer.call('apps.connect', { appId: app.id, mode: mode.id, enable: true, ...(token && { token }), ...(isAppPassword && { email: email.trim() }) }, { signal }),
      CONNECT_MS,
    )
    // Without an answer, or with an empty list, connector is undefined and the dialog is left as
    // it is.
    const [connector] = answer?.connectors ?? []
    if (connector) connected(connector)
  }
  return (
    <Overlay
      title={t('connections.drawer.connectTitle', { name })}
      titleIcon={<ConnectionTile name={name} />}
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={<Button loading={busy} disabled={disabled || isIncomplete} onClick={() => void connect()}>{t('connections.drawer.connect')}</Button>}
    >
      <div className={styles['review']}>
        <Hero
          note={app.description[language]}
          chips={<Chip>{t(app.category === 'local' ? 'connections.drawer.chip.local' : 'connections.drawer.chip.remote')}</Chip>}
        />
        {!app.supported && <SettingsLine role="alert" tone="danger">{t('connectors.appUnsupported')}</SettingsLine>}
        {app.modes.length > 1 && (
          <SegmentedControl
            label={t('connectors.connectionMode')}
            options={app.modes.map(({ id, capability }) => ({ value: id, label: capability[language] }))}
            value={modeId}
            disabled={disabled}
            onValueChange={(next) => {
              // A key typed for one mode must not be sent with another. The email can stay,
              // because it is sent only in the app-password mode.
              setKey('')
              setModeId(next)
            }}
          />
        )}
        {mode && (
          <SettingsSection title={t('connections.drawer.prep')}>
            <SettingsLine
              action={
                <a href={mode.documentationUrl} target="_blank" rel="noopener noreferrer" className={styles['link']}>
                  {t(guideLinkKey(name), { name })}
                  <Icon name="link" size={12} />
                </a>
              }
            >
              {mode.help[language]}
            </SettingsLine>
            {(takesKey || isAppPassword) && (
              <div className={styles['fields']}>
                {isAppPassword && <TextField label={t('connectors.gmailEmail')} type="email" maxLength={320} disabled={disabled} value={email} onChange={({ target }) => setEmail(target.value)} />}
                {takesKey && <SecretInput required label={t(isAppPassword ? 'connectors.gmailAppPassword' : 'connectors.appToken')} disabled={disabled} value={key} onValueChange={setKey} />}
              </div>
            )}
            {mode.auth === 'oauth' && <SettingsLine>{t('connectors.oauthNote')}</SettingsLine>}
          </SettingsSection>
        )}
        <Abilities />
      </div>
    </Overlay>
  )
}
