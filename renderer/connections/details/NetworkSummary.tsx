/*
 * Builds the settings section that tells which sites a connection can reach and which were
 * blocked, with buttons to change that. The network mode in the connector detail picks the rows:
 * remote mode can show a blocked site and a row to take consent back, while sandbox mode lists its
 * blocked hosts. Choices leave through the callbacks, so the section stores no network data
 * itself. The two remote rows go through Armed, which acts on the second press only.
 */
import { type ReactNode, useState } from 'react'

import type { ConnectorDetail } from '#contract/connectors/methods.ts'

import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './details.module.css'

/** Reasons that were the person's own, or for want of them: what they can still decide otherwise. */
const ALLOWABLE: ReadonlySet<string> = new Set(['denied', 'unattended', 'timeout'])

export interface NetworkSummaryProps {
  detail: ConnectorDetail
  disabled: boolean
  resolve: (host: string, action: 'allow' | 'reset') => void
  /** Takes back that a remote server may be reached. */
  revokeRemote?: (() => void) | undefined
}

/** Which sites a connection reaches and which it was kept from. Nothing while there is nothing to say. */
export function NetworkSummary({ detail, disabled, resolve, revokeRemote }: NetworkSummaryProps) {
  const t = useT()
  // The defaults turn absent lists into empty ones, so the length checks and the map below need no
  // further guard.
  const { networkMode: mode, declaredNetworkDomains: declared = [], blockedRemoteSite, blockedNetworkSites: blocked = [] } = detail
  if (mode === undefined || mode === 'none') return null
  // Holds the first declared domain, and only in remote mode with a way to revoke. With nothing
  // declared it stays undefined and the revoke row drops out. When it is set, the row with the
  // declared chips is left out.
  const revocable = mode === 'remote' && revokeRemote ? declared[0] : undefined
  // Conditions that don't hold leave false or undefined in this list; the filter at its end
  // removes them, so that the length counts real rows.
  const rows: ReactNode[] = [
    mode === 'remote' && blockedRemoteSite && (
      <Armed
        key="remote"
        label={t('connectors.network.blocked', { host: blockedRemoteSite })}
        note={t('connectors.failure.website_approval_required')}
        question={t('connectors.network.remoteConsent')}
        press={t('connectors.network.allow')}
        confirm={t('connectors.network.confirmAllow')}
        disabled={disabled}
        act={() => resolve(blockedRemoteSite, 'allow')}
      />
    ),
    revocable && revokeRemote && (
      <Armed
        key="revoke"
        label={t('connectors.network.revokeRemote', { host: revocable })}
        question={t('connectors.network.revokeRemoteNote')}
        press={t('connectors.network.revoke')}
        confirm={t('connectors.network.confirmRevoke')}
        disabled={disabled}
        act={revokeRemote}
      />
    ),
    declared.length > 0 && mode !== 'unisolated' && !revocable && (
      <SettingsRow key="declared" icon="globe" tone="blue" label={t('connectors.network.declared')} stacked>
        <div className={styles['sites']}>{declared.map((site) => <Chip key={site}>{site}</Chip>)}</div>
      </SettingsRow>
    ),
    ...(mode === 'sandbox' ? blocked : []).map(({ host, reason, sessionDenied }) => (
      <SettingsRow key={host} icon="globe" tone="amber" label={t('connectors.network.blocked', { host })} note={t(`connectors.network.reason.${reason}`)}>
        {sessionDenied && <Button variant="secondary" disabled={disabled} onClick={() => resolve(host, 'reset')}>{t('connectors.network.reset')}</Button>}
        {ALLOWABLE.has(reason) && <Button variant="secondary" disabled={disabled} onClick={() => resolve(host, 'allow')}>{t('connectors.network.allow')}</Button>}
      </SettingsRow>
    )),
  ].filter(Boolean)
  // False in sandbox mode, so the section vanishes there when nothing was declared or blocked; in
  // the other modes the note alone keeps it on screen.
  const note = mode !== 'sandbox' && <SettingsLine key="note">{t(`connectors.network.${mode}`)}</SettingsLine>
  if (rows.length === 0 && !note) return null
  return <SettingsSection title={t('connectors.network')}>{note}{rows}</SettingsSection>
}

interface ArmedProps {
  label: string
  note?: string
  question: string
  press: string
  confirm: string
  disabled: boolean
  act: () => void
}

/** Takes a second press, since one may slip. */
function Armed({ label, note, question, press, confirm, disabled, act }: ArmedProps) {
  const t = useT()
  const [isArmed, setArmed] = useState(false)
  // Reads isArmed as it was at render, whatever the setter has queued. The first press sees false
  // and only arms; the second sees true, disarms and acts.
  const fire = (): void => {
    setArmed(!isArmed)
    if (isArmed) act()
  }
  return (
    <SettingsRow icon="globe" tone="amber" label={label} note={isArmed ? question : note}>
      {isArmed && <Button variant="ghost" disabled={disabled} onClick={() => setArmed(false)}>{t('common.cancel')}</Button>}
      <Button variant="secondary" disabled={disabled} onClick={fire}>{isArmed ? confirm : press}</Button>
    </SettingsRow>
  )
}
