/*
 * Draws the fold with the rarely needed permissions. Switching the strict sandbox is saved right
 * here, while the link rows only tell the caller which page to open and sum up what is stored
 * there. Two sources meet: the sandbox values come from the general settings, folders and hosts
 * from the permission state. Either may still be missing, so every value has a fallback.
 */
import { hostPlatform } from '../base/hostPlatform.ts'
import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { useSettingsChange } from '../common/useSettingsChange.ts'
import { SettingsFold } from '../kit/settings/SettingsFold.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsLinkRow } from '../kit/settings/SettingsLinkRow.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { Switch } from '../kit/Switch.tsx'
import { DockerRow } from './DockerRow.tsx'
import { sandboxExceptions } from './sandboxExceptions.ts'
import type { PermissionState } from './usePermissions.ts'

/**
 * Each name is what a link row passes to open; the Docker row has no page, as it is changed in
 * place.
 */
export type AdvancedPage = 'sandbox' | 'direct-runs' | 'paths' | 'ssh'

/** What few people ever need: how commands are isolated, where they find programs and which hosts they log in to. */
export function AdvancedPermissions({ state, open }: { state: PermissionState; open: (page: AdvancedPage) => void }) {
  const { data } = state
  const { peer } = useRpc()
  const { settings, t } = useSettings()
  // A failed save shows as an alert under the switch, in the part that Windows does not get.
  const { change, failed } = useSettingsChange()
  // On Windows the switch and both sandbox rows are left out, and the fold has another summary.
  const isolates = hostPlatform() !== 'win32'
  const { strictSandbox = false, sandboxOutsideCommands = [], sandboxAutoOutsideCommands = [] } = settings ?? {}
  // Commands listed by hand come first, then the patterns of the automatic ones. The row names the
  // first two and counts them all once there are more: with git, npm and make it says "git · npm"
  // and 3. A note about strict mode is added only when strict mode is on and the list is not
  // empty.
  const outside = [...sandboxOutsideCommands, ...sandboxAutoOutsideCommands.map(({ pattern }) => pattern)]
  const exceptions = sandboxExceptions(settings, t).length
  const folders = data?.pathEntries?.length ?? 0
  // Hosts that are switched off do not count: three hosts with one of them off give 2. Zero
  // chooses the text for none.
  const hosts = Object.values(data?.sshHosts ?? {}).filter(({ enabled }) => enabled).length
  return (
    <SettingsFold
      icon="shield"
      tone="orange"
      title={t('permissions.advanced')}
      summary={t(isolates ? 'permissions.advancedSandbox' : 'permissions.advancedSummary')}
    >
      {isolates && (
        <>
          <SettingsRow label={t('permissions.strictSandbox')} note={t('permissions.short.strictSandbox')} info={t('permissions.strictSandboxNote')}>
            <Switch
              label={t('permissions.strictSandbox')}
              checked={strictSandbox}
              disabled={!peer || !settings}
              onCheckedChange={(next) => void change({ strictSandbox: next })}
            />
          </SettingsRow>
          {failed && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
          <SettingsLinkRow
            label={t('permissions.sandboxOutsideCommands')}
            note={[outside.slice(0, 2).join(' · ') || t('permissions.sandboxOutsideNone'), strictSandbox && outside.length > 0 && t('permissions.sandboxOutsideCommandsStrict')].filter(Boolean).join(' · ')}
            trailing={outside.length > 2 && outside.length}
            onClick={() => open('direct-runs')}
          />
          <SettingsLinkRow
            label={t('permissions.sandboxRemembered')}
            note={exceptions > 0 ? t('permissions.sandboxRememberedCount', { count: exceptions }) : t('permissions.sandboxOutsideNone')}
            onClick={() => open('sandbox')}
          />
        </>
      )}
      <SettingsLinkRow
        label={t('permissions.paths')}
        note={folders > 0 ? t('permissions.pathsCount', { count: folders }) : t('permissions.pathsNone')}
        onClick={() => open('paths')}
      />
      <DockerRow state={state} />
      <SettingsLinkRow
        label={t('ssh.title')}
        note={hosts > 0 ? t('ssh.summary', { count: hosts }) : t('ssh.summary.none')}
        onClick={() => open('ssh')}
      />
    </SettingsFold>
  )
}
