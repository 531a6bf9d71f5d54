/*
 * Shows the tokens of connections in two groups, those without a value and those with one, above
 * the person's own secrets. Picking a token replaces the whole dialog with a small form that sends
 * the new value for that token. When the form closes, the list comes back and is read again, so a
 * filled token can move from the first group to the second. The event for changed connectors
 * triggers the same read.
 */
import { type FormEvent, useId, useState } from 'react'

import { useNavigation } from '../base/navigation.ts'
import { type BrainPeer, useRpcEvent } from '../base/rpc.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { Secrets } from '../secrets/Secrets.tsx'
import styles from './adding/adding.module.css'
import type { ConnectionToken } from './details/TokenRow.tsx'
import { ConnectorFeedback } from './basics/ConnectorFeedback.tsx'
import { SecretInput } from './basics/SecretInput.tsx'
import { useConnectorAction } from './basics/useConnectorAction.ts'
import { useConnectorRead } from './basics/useConnectorRead.ts'
import { toolNames } from './toolNames.ts'

export interface TokensDialogProps {
  /** The secret that the person came for. */
  initialSecret?: string | undefined
  close: () => void
}

/** Every key in one place: those of connections, what is still missing among them, and the person's own secrets. */
export function TokensDialog({ initialSecret, close }: TokensDialogProps) {
  const t = useT()
  const { openSettings } = useNavigation()
  // Until something has been read the list counts as empty, so neither group is drawn and an error
  // can still show between them.
  const { value: tokens = [], error, refresh } = useConnectorRead(readTokens)
  useRpcEvent('connectors.changed', refresh)
  // Keeps the token as it was when its button was pressed, including the revision. A later refresh
  // of the list doesn't change what the form sends.
  const [replacing, setReplacing] = useState<ConnectionToken>()
  // This return has to stay below the hooks above, because React needs them in the same order in
  // each render, with or without a token picked.
  if (replacing) {
    return (
      <ReplaceToken
        token={replacing}
        close={() => {
          setReplacing(undefined)
          // The form's action is not given a refresh of its own, so the list is read again here,
          // after a save as well as after a cancel.
          refresh()
        }}
      />
    )
  }
  const missing = tokens.filter(({ hasValue }) => !hasValue)
  const saved = tokens.filter(({ hasValue }) => hasValue)
  // Two connectors may have tokens of the same name, so the name alone can't serve as a key.
  const keyOf = ({ connectorId, name }: ConnectionToken): string => `${connectorId}/${name}`
  const leave = (section: 'passwords' | 'models'): void => {
    close()
    openSettings(section)
  }
  return (
    <Overlay title={t('connections.tokens.title')} icon="key" tone="blue" close={close} footer={<Button onClick={close}>{t('connections.tokens.done')}</Button>}>
      <div className={styles['form']}>
        {missing.length > 0 && (
          <SettingsSection title={t('connections.tokens.missingTitle')}>
            {missing.map((token) => (
              <SettingsRow key={keyOf(token)} icon="key" tone="amber" label={t('connections.tokens.missing', { connection: token.connectorName, name: token.name })}>
                <Button variant="secondary" onClick={() => setReplacing(token)}>{t('connections.tokens.fill')}</Button>
              </SettingsRow>
            ))}
          </SettingsSection>
        )}
        <ConnectorFeedback error={error} retry={refresh} />
        {saved.length > 0 && (
          <SettingsSection title={t('connections.tokens.savedTitle')}>
            {saved.map((token) => (
              <SettingsRow
                key={keyOf(token)}
                icon="key"
                tone="violet"
                label={token.name}
                note={`${t('connections.tokens.usedBy', { connection: token.connectorName })} · ${token.originTool ? t('connections.tokens.from', { tool: toolNames[token.originTool] }) : t('connections.tokens.typed')}`}
              >
                <Button variant="ghost" onClick={() => setReplacing(token)}>{t('connectors.secrets.replaceValue')}</Button>
              </SettingsRow>
            ))}
          </SettingsSection>
        )}
        <Secrets initialSecret={initialSecret} />
        <SettingsLine
          action={
            <>
              <Button variant="ghost" onClick={() => leave('passwords')}>{t('connections.tokens.passwords')}</Button>
              <Button variant="ghost" onClick={() => leave('models')}>{t('connections.tokens.models')}</Button>
            </>
          }
        >
          {t('connections.tokens.elsewhere')}
        </SettingsLine>
      </div>
    </Overlay>
  )
}

/**
 * Stands outside the component so that the read hook gets the same function in each render. The
 * component uses it when it renders, which is after the module has been evaluated.
 */
const readTokens = async (peer: BrainPeer, signal: AbortSignal) => (await peer.call('connections.tokens', {}, { signal })).items

/**
 * Serves for a first value and for a replacement alike. Whether there is a value already changes
 * the title, not the request.
 */
function ReplaceToken({ token, close }: { token: ConnectionToken; close: () => void }) {
  const t = useT()
  // The save button is placed outside the form element and is tied to it through this id. useId
  // keeps it distinct from other ids on the page.
  const formId = useId()
  const { run, busy, error, disabled } = useConnectorAction()
  const [value, setValue] = useState('')
  const { connectorId: id, connectorRevision: expectedRevision, connectorName, name, hasValue } = token
  // Spaces alone count as nothing. This disables the button and also stops the submit handler.
  const isBlank = value.trim() === ''
  const save = async (event: FormEvent): Promise<void> => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (isBlank) return
    // The value goes out without outer spaces, so " abc " is sent as "abc". The form closes when
    // the action reports success; otherwise it stays open with the typed value, and an error shows
    // as a problem.
    if (await run((peer, signal) => peer.call('connectors.authorize', { id, expectedRevision, token: value.trim(), tokenName: name }, { signal }))) close()
  }
  return (
    <Overlay
      narrow
      title={`${t(hasValue ? 'connectors.secrets.replaceValue' : 'connections.tokens.fill')} · ${name}`}
      icon="key"
      tone="blue"
      busy={busy}
      close={close}
      problem={error && t('connectors.secrets.error.save')}
      action={<Button type="submit" form={formId} loading={busy} disabled={disabled || isBlank}>{t('connectors.secrets.save')}</Button>}
    >
      <form id={formId} noValidate className={styles['form']} onSubmit={(event) => void save(event)}>
        <p className={styles['note']}>{t('connections.tokens.replaceNote', { connection: connectorName })}</p>
        <SecretInput
          data-dialog-initial-focus
          label={t('connectors.secrets.value')}
          placeholder={t('connectors.secrets.valuePlaceholder')}
          disabled={busy}
          value={value}
          onValueChange={setValue}
        />
      </form>
    </Overlay>
  )
}
