/*
 * Renders the notices of a connection's drawer: one for what went wrong, one for a missing key or
 * sign-in, and one for keys held elsewhere and background conditions. All three read the same
 * drawer object and send their actions back through it. The helpers at the end, which work from
 * the connector's status and the drawer's detail, settle who offers what, so that a key is asked
 * for in the form and a browser sign-in can be offered within the repair notice.
 */
import { useState } from 'react'

import type { Connector } from '#contract/connectors/connector.ts'
import { ConnectorFailureCodeSchema } from '#contract/connectors/connector.ts'

import { hostPlatform } from '../../base/hostPlatform.ts'
import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useT } from '../../kit/texts.ts'
import { hasFailed } from '../basics/connectorState.ts'
import { SecretInput } from '../basics/SecretInput.tsx'
import { connectionFailureCode } from '../basics/useConnectorOperations.ts'
import styles from './details.module.css'
import { Recovery } from './Recovery.tsx'
import { StartFailure } from './StartFailure.tsx'
import type { Drawer } from './useDrawer.ts'

interface NoticeProps {
  drawer: Drawer
  connector: Connector
}

/** Says what is wrong with a connection, and offers the next step. */
export function RepairNotice({ drawer, connector }: NoticeProps) {
  const t = useT()
  const { diagnostics, detail, disabled, blocked, retryWithMoreTime, authorization } = drawer
  // Diagnostics may be absent; the empty object then leaves both values undefined and the checks
  // below fall through to the plain failure notice.
  const { lastFailure, needsReconfirm } = diagnostics ?? {}
  const reconfirm = (
    <SettingsLine tone="warn" action={<Button disabled={disabled} onClick={() => void drawer.setOutsideSandbox(true)}>{t('connectors.recovery.reconfirm')}</Button>}>
      {t('connectors.outsideSandbox.reconfirm')}
    </SettingsLine>
  )
  // Comes before the hasFailed check, so a pending confirmation shows even when the connector has
  // not failed. With a recorded failure the code goes on, and the failure display takes
  // precedence.
  if (needsReconfirm && !lastFailure) return <div className={styles['notice']}>{reconfirm}</div>
  if (!hasFailed(connector)) return null
  if (diagnostics && lastFailure) {
    // A recorded start failure gets its own display with a recovery step. The key ties Recovery to
    // the connector's revision: a new revision mounts it afresh and drops half-finished steps,
    // such as a list of found paths.
    return (
      <StartFailure failure={lastFailure}>
        <Recovery
          key={connector.revision}
          diagnostics={diagnostics}
          disabled={disabled}
          askRunAsMe={() => void drawer.setOutsideSandbox(true)}
          retry={() => void drawer.lifecycle('restart')}
          retryWithMoreTime={retryWithMoreTime}
        />
      </StartFailure>
    )
  }
  // Whoever is asked for a key is told there why.
  if (takesKey(drawer, connector)) return null
  // Undefined when the status carries no known code; the text then falls back to the general setup
  // note.
  const code = failureCodeOf(drawer, connector)
  // Sign-in wins the single action slot. The offer of more time appears only without it, for the
  // code 'timeout' and when the drawer supplies that retry.
  const signsIn = authorizesInline(drawer, connector)
  return (
    <div className={styles['notice']}>
      <SettingsLine
        role="status"
        tone="warn"
        action={
          signsIn ? (
            <Button disabled={blocked} onClick={() => void drawer.authorize()}>{t('connectors.recovery.authorize')}</Button>
          ) : (
            code === 'timeout' && retryWithMoreTime && <Button disabled={disabled} onClick={retryWithMoreTime}>{t('connectors.recovery.extend')}</Button>
          )
        }
      >
        {t(code ? `connectors.failure.${code}` : 'connectors.setupNote')}
        {connector.kind === 'mcp_stdio' && connector.status === 'error' && !signsIn && ` ${t('connectors.startFailure.restartToSee')}`}
        {signsIn && detail?.hasSavedOAuth && ` ${t('connectors.recovery.oauthRenewal')}`}
        {authorization.failed && ` ${t('connectors.signInFailed')}`}
      </SettingsLine>
    </div>
  )
}

/** Takes the key that a connection lacks, or leads to its sign-in. */
export function FillNotice({ drawer, connector }: NoticeProps) {
  const t = useT()
  // The typed key lives only in this component's state until it is submitted.
  const [token, setToken] = useState('')
  const { detail, blocked, busy, authorization } = drawer
  // True for an open connection whose credential can be replaced. It is also true at 'needs_auth'
  // if a remote key can be added and the browser offers no sign-in. If a replaceable credential
  // and browser sign-in are both available, the form shows both ways.
  const asksKey = takesKey(drawer, connector)
  // An id means that a sign-in is under way. Cancelling is then the one action offered here, and
  // the form stays away until the id is gone.
  if (authorization.id !== undefined) {
    return (
      <div className={styles['notice']}>
        <SettingsLine role="status" action={<Button variant="secondary" disabled={blocked} onClick={() => void drawer.cancelAuthorization()}>{t('connectors.cancelAuth')}</Button>}>
          {t('connectors.authorizing')}
        </SettingsLine>
      </div>
    )
  }
  // The form needs an open status and either a key to ask for or an OAuth sign-in that is not
  // offered inline. For example, 'needs_auth' with browser sign-in and no replaceable credential
  // gives asksKey false and authorizesInline true, so nothing appears here.
  if (!isOpen(connector) || !(asksKey || (detail?.auth === 'oauth' && !authorizesInline(drawer, connector)))) return null
  const code = failureCodeOf(drawer, connector)
  return (
    <SettingsSection title={t('connections.drawer.fill')}>
      <form
        noValidate
        className={styles['form']}
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would load a page anew.
          event.preventDefault()
          // Repeats the condition that disables the submit button, so the handler holds by itself.
          // A key of nothing but spaces counts as empty.
          if (blocked || (asksKey && !token.trim())) return
          // Empties the field before the call, so the key does not stay in it whatever the
          // outcome; after a failure it must be typed again. The next line still reads the old
          // value, since the setter does not change this render's token.
          setToken('')
          void drawer.authorize(asksKey ? token.trim() : undefined)
        }}
      >
        {hasFailed(connector) && <p>{t(code ? `connectors.failure.${code}` : 'connectors.setupNote')}</p>}
        {asksKey && <SecretInput label={t('connectors.appToken')} disabled={blocked} value={token} onValueChange={setToken} />}
        <div className={styles['steps']}>
          {asksKey && authorizesInline(drawer, connector) && (
            <Button variant="secondary" disabled={blocked} onClick={() => void drawer.authorize()}>{t('connectors.recovery.authorize')}</Button>
          )}
          <Button type="submit" loading={busy} disabled={blocked || (asksKey && !token.trim())}>{t(asksKey ? 'connectors.recovery.saveRemoteKey' : 'connectors.reauthorize')}</Button>
        </div>
      </form>
    </SettingsSection>
  )
}

/** Where else a connection's keys are, and what goes on without the person. */
export function KeyNotices({ drawer, connector, openTokens, hasTokens, openAdvanced }: NoticeProps & {
  openTokens: ((name: string) => void) | undefined
  hasTokens: boolean
  openAdvanced: () => void
}) {
  const t = useT()
  const { sharedSecretNames = [], auth, canReplaceCredential, startup } = drawer.detail ?? {}
  // The comparison with false is strict: while the detail is not there, the value is undefined and
  // no claim about private credentials is made.
  const isPrivate = auth === 'bearer' && canReplaceCredential === false && hasTokens
  const isLocal = connector.kind === 'mcp_stdio'
  // Needs both the starting status and a package runner in the startup detail; an ordinary start
  // shows no download line.
  const isDownloading = connector.status === 'starting' && startup?.packageRunner
  const isUnprotected = isLocal && hostPlatform() === 'win32'
  // Without this check an empty notice box would be drawn. Each condition here matches one of the
  // lines below, so a new line needs its condition added.
  if (sharedSecretNames.length === 0 && !isPrivate && !isDownloading && !isUnprotected) return null
  return (
    <div className={styles['notice']}>
      {isDownloading && <SettingsLine role="status">{t('connectors.recovery.downloading')}</SettingsLine>}
      {isUnprotected && <SettingsLine tone="warn">{t('connectors.windowsWarning')}</SettingsLine>}
      {sharedSecretNames.length > 0 && (
        <SettingsLine
          action={openTokens && sharedSecretNames.map((name) => (
            <Button key={name} variant="secondary" onClick={() => openTokens(name)}>{t('connectors.openAccessTokenNamed', { name })}</Button>
          ))}
        >
          {t('connectors.sharedCredentialNote')}
        </SettingsLine>
      )}
      {isPrivate && (
        <SettingsLine action={<Button variant="secondary" onClick={openAdvanced}>{t('connectors.advanced')}</Button>}>{t('connectors.privateCredentialsNote')}</SettingsLine>
      )}
    </div>
  )
}

/**
 * The three statuses in which a key or sign-in may be asked for. Both takesKey and FillNotice
 * depend on it, so adding a status widens both.
 */
const isOpen = ({ status }: Connector): boolean => status === 'needs_auth' || status === 'needs_setup' || status === 'disabled'

/** The connection works with a key that the person types. */
const takesKey = ({ detail }: Drawer, connector: Connector): boolean =>
  isOpen(connector) && (detail?.canReplaceCredential === true || (detail?.canAddRemoteKey === true && connector.status === 'needs_auth' && !detail.canAuthorizeInBrowser))

/**
 * The status code is parsed rather than cast: a missing or unknown one yields undefined instead of
 * an error, and callers choose their fallback text. A known one is passed on together with whether
 * the connection uses system authentication.
 */
function failureCodeOf({ detail }: Drawer, { statusDetailCode }: Connector) {
  const { data } = ConnectorFailureCodeSchema.safeParse(statusDetailCode)
  return data && connectionFailureCode(data, detail?.auth === 'system')
}

/** The notice itself offers the sign-in. */
const authorizesInline = (drawer: Drawer, connector: Connector): boolean =>
  drawer.authorization.id === undefined && drawer.detail?.canAuthorizeInBrowser === true && (connector.status === 'needs_auth' || failureCodeOf(drawer, connector) === 'auth_required')
