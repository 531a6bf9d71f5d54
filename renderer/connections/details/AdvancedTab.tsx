/*
 * Draws the settings of a connection that are seldom touched: switching it on and off, restarting,
 * start-up wait, plugin settings and tokens, reachable sites, sandbox, tool kinds and deletion.
 * Nearly all data comes from the drawer that the details dialog owns, and changes go back through
 * that drawer's methods, so this component holds no state of its own. Sections appear depending on
 * what the drawer's detail and diagnostics contain; the plugin settings are the one thing read
 * here.
 */
import { type ReactNode, useCallback } from 'react'

import { type BrainPeer } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { SettingsFold } from '../../kit/settings/SettingsFold.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { Switch } from '../../kit/Switch.tsx'
import { useT } from '../../kit/texts.ts'
import { connectorSwitchChecked, hasFailed } from '../basics/connectorState.ts'
import type { ConnectorOperations } from '../basics/useConnectorOperations.ts'
import { useConnectorRead } from '../basics/useConnectorRead.ts'
import { NetworkEditor } from './NetworkEditor.tsx'
import { PluginSettings } from './PluginSettings.tsx'
import { SandboxSection } from './SandboxSection.tsx'
import { SourceUpdateRow } from './SourceUpdateRow.tsx'
import { StartupWait } from './StartupWait.tsx'
import { type ConnectionToken, TokenRow } from './TokenRow.tsx'
import { ToolKindRows, type ToolsProps } from './ToolsTab.tsx'
import type { Drawer } from './useDrawer.ts'

/**
 * Inherits the props of the tools tab because the rows of tool kinds at the end are given exactly
 * those, spread from the rest of the props.
 */
export interface AdvancedTabProps extends ToolsProps {
  drawer: Drawer
  tokens: readonly ConnectionToken[]
  /**
   * Each operation id that saving plugin settings returns is handed to track together with the
   * installation id, so that its progress can be followed outside this tab.
   */
  operations: ConnectorOperations
  /** It belongs to an app on this computer. */
  isLocalApp: boolean
  /** The sites that it reaches, unless they stand above the tabs. */
  network: ReactNode
  /**
   * Without it the whole section for deleting is left out, rather than shown with a disabled
   * button.
   */
  remove?: (() => void) | undefined
}

/** What few people ever change. */
export function AdvancedTab({ drawer, tokens, operations, isLocalApp, network, remove, ...tools }: AdvancedTabProps) {
  const t = useT()
  // Read from the rest object instead of being destructured in the signature, so that the object
  // still contains connector when it is spread into ToolKindRows.
  const { connector } = tools
  // Two locks apply to the switch: while the connector is enabled it obeys stopDisabled, otherwise
  // disabled. A connector that has failed cannot be switched either way. The remaining controls
  // here go by disabled, except for deletion, which has no lock in this tab.
  const { detail, diagnostics, disabled, stopDisabled, snapshot } = drawer
  const installationId = connector.pluginInstallationId
  // The callback keeps its identity until the installation changes, so a plain render does not
  // hand useConnectorRead a new reader. The value is undefined until the read succeeds; until then
  // the settings section appears only if there are tokens.
  const settings = useConnectorRead(
    useCallback((peer: BrainPeer, signal: AbortSignal) => peer.call('plugins.settings', { installationId }, { signal }), [installationId]),
    snapshot,
  ).value
  // The empty object lets this work before the detail is loaded. StartupWait is keyed by the
  // override, so a changed override mounts a fresh control instead of leaving an old entry in it.
  // The network editor is keyed by the connector's revision for the same reason, which means that
  // a new revision drops text still being edited.
  const { startup } = detail ?? {}
  // Picks the text key for where it runs. A connector of kind mcp_stdio gives run.node if its
  // detail has bundledNode and chip.local if not; other kinds give chip.remote. For a local app
  // the row ignores this and uses run.builtin.
  const where = connector.kind === 'mcp_stdio' ? (detail?.bundledNode ? 'connections.drawer.run.node' : 'connections.drawer.chip.local') : 'connections.drawer.chip.remote'
  return (
    <>
      <SettingsSection title={t('connections.drawer.tab.advanced')}>
        <SettingsRow icon="power" tone="green" label={t('connections.drawer.use')} note={t('connections.drawer.useNote')}>
          <Switch
            label={t(connector.enabled ? 'connectors.disable' : 'connectors.enable')}
            checked={connectorSwitchChecked(connector)}
            disabled={hasFailed(connector) || (connector.enabled ? stopDisabled : disabled)}
            onCheckedChange={(on) => void drawer.lifecycle(on ? 'enable' : 'disable')}
          />
        </SettingsRow>
        {detail?.canUpdateFromSource && <SourceUpdateRow result={drawer.sourceUpdate} disabled={disabled} update={(confirmed) => void drawer.updateFromSource(confirmed)} />}
        <SettingsRow icon="refresh" tone="teal" label={t('connectors.restart')} note={t('connections.drawer.restartNote')}>
          <Button variant="secondary" disabled={disabled || connector.status === 'starting'} onClick={() => void drawer.lifecycle('restart')}>{t('connectors.restart')}</Button>
        </SettingsRow>
        {startup && <StartupWait key={startup.override} startup={startup} disabled={disabled} save={(seconds) => void drawer.saveStartup(seconds)} />}
        <SettingsRow
          icon="terminal"
          tone="teal"
          label={t(isLocalApp ? 'connections.drawer.run.builtin' : where)}
          note={t(connector.identity === 'user' ? 'connectors.userIdentity' : 'connectors.botIdentity')}
        />
      </SettingsSection>
      {!detail?.blockedRemoteSite && network}
      {(settings?.editable || tokens.length > 0) && (
        <SettingsSection title={t('connections.drawer.settings')}>
          {settings?.editable && settings.fields.length > 0 && (
            <PluginSettings
              settings={settings}
              disabled={disabled}
              changed={drawer.refresh}
              saved={(ids) => ids.forEach((id) => operations.track(id, installationId, null))}
            />
          )}
          {tokens.map((token) => <TokenRow key={token.name} token={token} disabled={disabled} save={drawer.replaceToken} />)}
        </SettingsSection>
      )}
      {detail?.networkMode === 'sandbox' && detail.canEditNetworkDomains && (
        <NetworkEditor
          key={connector.revision}
          domains={detail.networkDomains ?? []}
          disabled={disabled}
          save={(networkDomains) => void drawer.update({ networkDomains })}
        />
      )}
      {diagnostics && <SandboxSection connector={connector} diagnostics={diagnostics} disabled={disabled} toggle={(outside) => void drawer.setOutsideSandbox(outside)} />}
      {(tools.tools.value?.items.length ?? 0) > 0 && (
        <SettingsFold icon="puzzle" tone="violet" title={t('connections.drawer.toolKinds')} summary={t('connections.drawer.toolKindsNote')}>
          <ToolKindRows {...tools} />
        </SettingsFold>
      )}
      {remove && (
        <SettingsSection title={t('connections.drawer.remove')}>
          <SettingsRow icon="trash" tone="red" label={t('connections.panel.delete')} note={t('connections.drawer.removeNote')}>
            <Button variant="secondary" danger onClick={remove}>{t('connections.panel.delete')}</Button>
          </SettingsRow>
        </SettingsSection>
      )}
    </>
  )
}
