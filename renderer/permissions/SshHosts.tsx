/*
 * Lists the hosts from the SSH configuration and lets the person switch each on for commands and
 * pick its key. Hosts and key names come from useSshHosts, while the person's choices are kept in
 * the permission data and win over what the host list says. A row saves just its own alias.
 * Problems with the list as a whole are shown as lines in place of the rows, and problems of a
 * single host in its note.
 */
import type { SshHostEntry } from '#contract/permissions/sshHostList.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useT } from '../kit/texts.ts'
import type { PermissionState } from './usePermissions.ts'
import { useSshHosts } from './useSshHosts.ts'

/** Which of the hosts in the person's SSH configuration commands may log in to, and with which key. */
export function SshHosts({ state }: { state: PermissionState }) {
  const t = useT()
  const { list, failed, loading, load } = useSshHosts()
  const refresh = <Button variant="ghost" loading={loading} disabled={!state.connected} onClick={load}>{t('ssh.refresh')}</Button>
  const { hosts = [], identities = [], unavailable } = list ?? {}
  // Stays falsy before the first list and when the list says why it is unavailable. Otherwise the
  // empty text would show for a configuration that was never read.
  const usable = list && !unavailable
  return (
    <SettingsSection title={t('ssh.title')} action={refresh}>
      <SettingsLine>{t('ssh.note')}</SettingsLine>
      {(failed || unavailable === 'configuration_unavailable') && <SettingsLine tone="danger" role="alert">{t('ssh.error')}</SettingsLine>}
      {!list && !failed && <SettingsLine role="status">{t('common.loading')}</SettingsLine>}
      {unavailable === 'configuration_unsupported' && <SettingsLine role="status">{t('ssh.unavailable.configurationUnsupported')}</SettingsLine>}
      {unavailable === 'unsupported_platform' && <SettingsLine role="status">{t('ssh.unsupportedPlatform')}</SettingsLine>}
      {usable && hosts.length === 0 && <SettingsEmpty icon="server" title={t('ssh.empty')} body={t('ssh.emptyNote')} />}
      {usable && hosts.map((host) => <HostRow key={host.alias} host={host} identities={identities} state={state} />)}
      {usable && identities.length === 0 && hosts.some(({ status }) => status === 'needs_key') && <SettingsLine>{t('ssh.noIdentities')}</SettingsLine>}
    </SettingsSection>
  )
}

/**
 * Joins the host as it was listed with the stored choice for its alias. The switch is locked for
 * an unsupported host that is off, but one that is on can still be switched off.
 */
function HostRow({ host, identities, state: { data, connected, save } }: { host: SshHostEntry; identities: readonly string[]; state: PermissionState }) {
  const t = useT()
  const { alias, status } = host
  const stored = data?.sshHosts?.[alias]
  const enabled = stored?.enabled ?? host.enabled
  const needsKey = status === 'needs_key'
  // A stored key comes first. Without one, a host that needs a key gets a suggestion, which is
  // saved as soon as the switch is used, even if the person never opened the key menu.
  const identity = stored?.identity ?? (needsKey ? preferredIdentity(identities) : undefined)
  const store = (change: { enabled: boolean; identity?: string | undefined }): void => {
    // The identity is left out rather than sent as undefined, so a host that needs no key is
    // stored with its switch alone.
    const entry = { enabled: change.enabled, ...(change.identity !== undefined && { identity: change.identity }) }
    void save({ sshHosts: { [alias]: entry } })
  }
  return (
    <SettingsRow
      icon="server"
      tone={status === 'unsupported' ? 'neutral' : 'violet'}
      label={alias}
      note={statusText(host, stored?.identity, identity, t)}
    >
      {needsKey && identities.length > 0 && (
        <AppSelect
          label={t('ssh.identityFor', { alias })}
          hideLabel
          variant="pill"
          value={identity ?? ''}
          options={identities.map((name) => ({ value: name, label: name }))}
          disabled={!connected}
          change={(chosen) => store({ enabled, identity: chosen })}
        />
      )}
      <Switch
        label={t('ssh.toggle', { alias })}
        checked={enabled}
        disabled={!connected || (status === 'unsupported' && !enabled)}
        onCheckedChange={(next) => store({ enabled: next, identity })}
      />
    </SettingsRow>
  )
}

/** As SSH itself would choose among the keys of its folder. */
const identityOrder = ['id_ed25519', 'id_ed25519_sk', 'id_ecdsa', 'id_ecdsa_sk', 'id_rsa']
/**
 * The order above decides, not the order of the list: ['id_rsa', 'id_ecdsa'] gives 'id_ecdsa'.
 * Keys with other names are never suggested, but they can be picked in the menu.
 */
const preferredIdentity = (identities: readonly string[]): string | undefined => identityOrder.find((name) => identities.includes(name))

/**
 * The satisfies clause makes the compiler refuse a reason in the contract that has no text here.
 */
const reasonKeys = {
  proxy: 'ssh.reason.proxy',
  match: 'ssh.reason.match',
  include_outside_home: 'ssh.reason.includeOutsideHome',
  include_in_workspace: 'ssh.reason.includeInWorkspace',
  strict_host_key: 'ssh.reason.strictHostKey',
  option: 'ssh.reason.option',
  user: 'ssh.reason.user',
  identity_outside_ssh: 'ssh.reason.identityOutsideSsh',
  other: 'ssh.reason.other',
} as const satisfies Record<NonNullable<SshHostEntry['reason']>, TextKey>

/**
 * Takes the stored key apart from the one in effect: a stored key makes the host ready, while a
 * key that is merely suggested is announced as the one that will be used.
 */
function statusText({ status, reason = 'other', option }: SshHostEntry, stored: string | undefined, identity: string | undefined, t: Translator): string {
  if (status === 'unsupported') {
    // The text for an option names that option, so without a name the general reason is used.
    const key = reason === 'option' && !option ? 'other' : reason
    return t('ssh.status.unsupported', { reason: t(reasonKeys[key], { option: option ?? '' }) })
  }
  if (status === 'ready' || stored) return t('ssh.status.ready')
  return identity ? t('ssh.status.willUse', { identity }) : t('ssh.status.needsKey')
}
