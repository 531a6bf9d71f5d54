/*
 * Shows one connection in an overlay, with its state and notices on top and five tabs below.
 * useDrawer supplies the connection's detail, the locks for the controls and the methods that
 * change it; the tabs receive the drawer or callbacks around it, so changes to the connector pass
 * through one place. Tools, tokens and last use are read separately and follow the drawer's
 * snapshot. Until a connector has arrived only the feedback for loading or failure is drawn, but
 * the hooks run regardless, so they have to cope with a missing detail.
 */
import { useCallback, useState } from 'react'

import type { BuiltinApp } from '#contract/connectors/apps.ts'
import type { ConnectionTarget } from '#contract/connectors/availability.ts'
import type { Connector } from '#contract/connectors/connector.ts'

import { type BrainPeer, useRpcEvent } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { Tabs } from '../../kit/Tabs.tsx'
import { useTexts } from '../../kit/texts.ts'
import { ConnectionAccessProposal, ConnectorAccessEditor } from '../access/ConnectorAccessEditor.tsx'
import { ConnectionTile } from '../access/ConnectionTile.tsx'
import { ConnectorFeedback } from '../basics/ConnectorFeedback.tsx'
import { connectorName, connectorTone, hasFailed, runsOutsideSandbox } from '../basics/connectorState.ts'
import { OperationStatus } from '../basics/OperationStatus.tsx'
import { relativeTime } from '../basics/relativeTime.ts'
import { type ConnectorOperations, operationPending } from '../basics/useConnectorOperations.ts'
import { useConnectorPage } from '../basics/useConnectorPage.ts'
import { useConnectorRead } from '../basics/useConnectorRead.ts'
import { AdvancedTab } from './AdvancedTab.tsx'
import { ConfirmTab } from './ConfirmTab.tsx'
import { DataDestinations } from './DataDestinations.tsx'
import styles from './details.module.css'
import { DirectToolGrants } from './DirectToolGrants.tsx'
import { Hero } from './Hero.tsx'
import { NetworkSummary } from './NetworkSummary.tsx'
import { FillNotice, KeyNotices, RepairNotice } from './Notices.tsx'
import { RecentUse } from './RecentUse.tsx'
import type { ConnectionToken } from './TokenRow.tsx'
import { type ToolChange, ToolsTab } from './ToolsTab.tsx'
import { useToolLabels } from './toolTitles.ts'
import { type Drawer, useDrawer } from './useDrawer.ts'

/**
 * The number of tools asked for in one call; further ones are reached through the cursor.
 */
const PAGE = 50

/**
 * The order here is the order of the tabs on screen, and each value is also the end of its text
 * key, as in connections.drawer.tab.access.
 */
const TABS = ['access', 'tools', 'confirm', 'activity', 'advanced'] as const
export type DetailsTab = (typeof TABS)[number]

export interface ConnectorDetailsProps {
  id: string
  /**
   * Wins over requestedTarget when the first tab is picked.
   */
  initialSection?: 'access' | 'advanced' | undefined
  /** Who asked to use the connection. */
  requestedTarget?: ConnectionTarget | undefined
  /** Read here when they are not given. */
  apps?: readonly BuiltinApp[] | undefined
  /**
   * The opener's count goes to useDrawer, which returns a snapshot of its own. The reads below use
   * that one.
   */
  snapshot: number
  operations: ConnectorOperations
  /**
   * Passed on to the advanced tab, which leaves out deletion when this is absent.
   */
  remove?: (() => void) | undefined
  openTokens?: ((secretName: string) => void) | undefined
  changed: () => void
  close: () => void
}

/** All about one connection: how it is, who may use it, what it can do and did. */
export function ConnectorDetails({ id, initialSection, requestedTarget, apps: givenApps, snapshot: openerSnapshot, operations, remove, openTokens, changed, close }: ConnectorDetailsProps) {
  const { t, language } = useTexts()
  const drawer = useDrawer(id, openerSnapshot, operations, changed)
  const { detail, snapshot, disabled, busy, latest } = drawer
  const connector = detail?.connector
  // Counts for the first render only; later changes of the props do not move the person to another
  // tab. With initialSection 'advanced' and a target it opens on advanced, with just a target on
  // access, and with neither on tools.
  const [tab, setTab] = useState<DetailsTab>(initialSection ?? (requestedTarget ? 'access' : 'tools'))
  // Given apps are returned without a call; otherwise apps.list is asked. Since the callback
  // depends on givenApps, a caller that builds a new array on each render also makes a new reader
  // each time.
  const readApps = useCallback(
    async (peer: BrainPeer, signal: AbortSignal) => givenApps ?? (await peer.call('apps.list', {}, { signal })).items,
    [givenApps],
  )
  // Even given apps pass through an asynchronous reader, so they serve as the fallback until it
  // settles. The name and the local-app check can then be right from the first render.
  const apps = useConnectorRead(readApps).value ?? givenApps ?? []
  // The cursor is left out of the request for the first page instead of being sent as undefined.
  // The page object is shared by the tools tab, the advanced tab and the tool names of the direct
  // grants.
  const tools = useConnectorPage(
    useCallback((peer: BrainPeer, signal: AbortSignal, cursor: string | undefined) => peer.call('connectors.tools', { id, limit: PAGE, ...(cursor !== undefined && { cursor }) }, { signal }), [id]),
    { snapshot, keepPlace: true },
  )
  // The call returns the tokens of all connections, so they are narrowed to this one. While unread
  // the list is empty, which looks the same to the children as having no tokens.
  const tokens = useConnectorRead(readTokens, snapshot).value?.filter(({ connectorId }) => connectorId === id) ?? []
  const labels = useToolLabels(connector?.name ?? '', tools.value?.items ?? [])
  const name = connector ? connectorName(connector, apps, language) : t('connectors.title')
  // Also false while the connector or the apps are still missing. It hides the button for
  // disconnecting and changes the text for where the connection runs.
  const isLocalApp = apps.some((app) => app.id === connector?.appId && app.category === 'local')
  const saveTool = (change: ToolChange): void => void drawer.update({ tools: [change] })
  // Zero becomes undefined, so that an empty or unread list puts no number on the tab.
  const toolCount = tools.value?.items.length || undefined
  const accessCount = useAccessCount(detail)
  // Built once and placed in one of two spots: above the tabs when detail.blockedRemoteSite is
  // set, otherwise in the advanced tab. Both places test the same field, so it cannot appear
  // twice. Revoking saves an empty list of domains, and is offered only if the domains may be
  // edited.
  const network = detail && (
    <NetworkSummary
      detail={detail}
      disabled={disabled}
      resolve={drawer.resolveSite}
      revokeRemote={detail.canEditNetworkDomains ? () => void drawer.update({ networkDomains: [] }) : undefined}
    />
  )

  // An error and the content can stand together: if a connector is loaded and the drawer has an
  // error, the feedback with its retry appears above the tabs. The status of the latest operation
  // is shown once it is no longer pending, unless it ended as done or the connector itself has
  // failed.
  return (
    <Overlay title={name} titleIcon={<ConnectionTile name={name} />} busy={busy} close={close}>
      <div className={styles['details']}>
        {drawer.waitingNative && <SettingsLine role="status">{t('connectors.nativeConfirmationWaiting')}</SettingsLine>}
        {!connector || drawer.error ? <ConnectorFeedback loading={!connector && !drawer.error} error={drawer.error} retry={drawer.refresh} /> : null}
        {connector && detail && (
          <>
            <ConnectorHero drawer={drawer} connector={connector} isLocalApp={isLocalApp} tokens={tokens} />
            <RepairNotice drawer={drawer} connector={connector} />
            <FillNotice drawer={drawer} connector={connector} />
            {detail.blockedRemoteSite && network}
            <KeyNotices drawer={drawer} connector={connector} openTokens={openTokens} hasTokens={tokens.length > 0} openAdvanced={() => setTab('advanced')} />
            {latest && !operationPending(latest) && latest.operation?.state !== 'done' && !hasFailed(connector) && (
              <OperationStatus row={latest} check={operations.check} systemAuth={detail.auth === 'system'} />
            )}
            <Tabs
              label={name}
              tabs={TABS.map((value) => {
                // Only access and tools carry numbers. An undefined count is left out of the tab
                // object altogether.
                const count = value === 'access' ? accessCount : value === 'tools' ? toolCount : undefined
                return { value, label: t(`connections.drawer.tab.${value}`), ...(count !== undefined && { count }) }
              })}
              value={tab}
              onValueChange={setTab}
            />
            {tab === 'access' && <AccessTab drawer={drawer} detail={detail} requestedTarget={requestedTarget} />}
            {tab === 'tools' && <ToolsTab tools={tools} connector={connector} disabled={disabled} save={saveTool} />}
            {tab === 'confirm' && (
              <>
                <ConfirmTab connector={connector} disabled={disabled} choose={(confirmationMode) => void drawer.update({ confirmationMode })} />
                <DirectToolGrants id={id} toolLabel={(tool) => labels.title(tools.value?.items.find((known) => known.tool === tool) ?? { tool })} />
              </>
            )}
            {tab === 'activity' && (
              <>
                <RecentUse id={id} snapshot={snapshot} />
                <DataDestinations id={id} snapshot={snapshot} />
              </>
            )}
            {tab === 'advanced' && (
              <AdvancedTab
                drawer={drawer}
                connector={connector}
                tools={tools}
                disabled={disabled}
                save={saveTool}
                tokens={tokens}
                operations={operations}
                isLocalApp={isLocalApp}
                network={network}
                remove={remove}
              />
            )}
          </>
        )}
      </div>
    </Overlay>
  )
}

/**
 * Defined at module level so that its identity never changes between renders and useConnectorRead
 * needs no useCallback around it.
 */
const readTokens = async (peer: BrainPeer, signal: AbortSignal) => (await peer.call('connections.tokens', {}, { signal })).items

/** How many may use it; not for what asks at each Bot's first use. */
function useAccessCount(detail: Drawer['detail']): number | undefined {
  const active = useWorkspace(({ bots }) => bots.filter(({ archivedAt }) => !archivedAt).length)
  // The defaults cover a detail that is not loaded yet: mode is then undefined and no count
  // results.
  const { mode, bots = [], groups = [] } = detail?.access ?? {}
  // For 'all' the bots that are not archived are counted, so five bots with one archived give 4.
  // For 'selected' the entries are added up, so two bots and one group give 3, however many
  // members the group has.
  if (mode === 'all') return active
  return mode === 'selected' ? bots.length + groups.length : undefined
}

interface HeroProps {
  drawer: Drawer
  connector: Connector
  isLocalApp: boolean
  tokens: readonly ConnectionToken[]
}

/**
 * Sums up the state in a note and chips and offers the matching actions. A disabled connection can
 * be enabled; others can be tested, which is the same restart as in the advanced tab, and
 * disconnected unless they belong to a local app. Disconnecting first opens a question below the
 * hero.
 */
function ConnectorHero({ drawer, connector, isLocalApp, tokens }: HeroProps) {
  const { t, language } = useTexts()
  const { id, snapshot, disabled, stopDisabled } = drawer
  // Whether the question about disconnecting is open. It is also hidden whenever the status is
  // 'disabled', whatever this says.
  const [asks, setAsks] = useState(false)
  const lastUse = useConnectorRead(
    useCallback((peer: BrainPeer, signal: AbortSignal) => peer.call('connectors.recentUse', { id, limit: 1 }, { signal }), [id]),
    snapshot,
  )
  // A finished chat may have used the connection without changing the snapshot, so the last use is
  // read again then.
  useRpcEvent('chat.done', lastUse.refresh)
  const { status } = connector
  const healthy = status === 'ready' || status === 'idle'
  // Undefined both before the read is done and when there was no use. The note below tells the two
  // apart by testing lastUse.value first, so it does not claim "never used" while loading.
  const at = lastUse.value?.items[0]?.at
  const phase = drawer.latest && operationPending(drawer.latest) ? drawer.latest.operation?.phase : undefined
  // While an operation is pending and has a phase, the phase is the whole note. Otherwise there
  // are up to two parts: with two tokens of which one has no value, the first part is keyMissing,
  // followed by the last use. Parts that are false or undefined are filtered out before joining,
  // so no stray separator remains.
  const note = phase ? [t(`connectors.phase.${phase}`)] : [
    tokens.length > 0 && t(tokens.every(({ hasValue }) => hasValue) ? 'connections.drawer.keySaved' : 'connections.drawer.keyMissing'),
    lastUse.value && (at ? t('connections.drawer.lastUsed', { time: relativeTime(at, language) }) : t('connections.drawer.neverUsed')),
  ]
  // The first match decides: ready or idle, then failed, then disabled. Any other status uses its
  // own text, for example 'starting' gives connectors.status.starting. The const assertion keeps
  // the literal key type instead of widening it to string.
  const statusText = healthy ? 'connections.drawer.status.ok' : hasFailed(connector) ? 'connections.drawer.status.attention' : status === 'disabled' ? 'connections.drawer.status.off' : `connectors.status.${status}` as const
  const disconnect = async (): Promise<void> => {
    // The question closes only if the call reports success; after a failure it stays open, so the
    // person can try again or cancel.
    if (await drawer.lifecycle('disconnect')) setAsks(false)
  }
  return (
    <>
      <Hero
        note={note.filter(Boolean).join(' · ')}
        chips={
          <>
            <Chip tone={hasFailed(connector) ? 'warn' : connectorTone(status)}>{healthy && <Icon name="check" size={12} />}{t(statusText)}</Chip>
            {runsOutsideSandbox(connector) && <Chip tone="warn">{t('connectors.outsideSandbox.badge')}</Chip>}
          </>
        }
        actions={
          status === 'disabled' ? (
            <Button disabled={disabled} onClick={() => void drawer.lifecycle('enable')}>{t('connections.drawer.enable')}</Button>
          ) : (
            <>
              {!isLocalApp && <Button variant="ghost" disabled={stopDisabled} onClick={() => setAsks(true)}>{t('connectors.disconnect')}</Button>}
              <Button variant="secondary" title={t('connections.drawer.testNote')} disabled={disabled || status === 'starting'} onClick={() => void drawer.lifecycle('restart')}>
                {t('connections.drawer.test')}
              </Button>
            </>
          )
        }
      />
      {asks && status !== 'disabled' && (
        <div className={styles['notice']}>
          <SettingsLine
            role="alert"
            tone="warn"
            action={
              <>
                <Button variant="secondary" disabled={drawer.busy} onClick={() => setAsks(false)}>{t('common.cancel')}</Button>
                <Button danger disabled={stopDisabled} onClick={() => void disconnect()}>{t('connectors.disconnect')}</Button>
              </>
            }
          >
            {t('connectors.disconnectConfirm')}
          </SettingsLine>
        </div>
      )}
    </>
  )
}

interface AccessTabProps {
  drawer: Drawer
  detail: NonNullable<Drawer['detail']>
  requestedTarget: ConnectionTarget | undefined
}

function AccessTab({ drawer, detail: { access, connector }, requestedTarget }: AccessTabProps) {
  const [isConfirmed, setConfirmed] = useState(false)
  // A request for access is put forward as a proposal first. It is skipped when the mode is 'all',
  // which already covers the target, and after a confirmation was saved. An update that reports no
  // success leaves the proposal standing.
  if (requestedTarget && !isConfirmed && access.mode !== 'all') {
    return (
      <ConnectionAccessProposal
        key={connector.revision}
        access={access}
        target={requestedTarget}
        disabled={drawer.blocked}
        confirm={(next) => void drawer.update({ access: next }).then((saved) => saved && setConfirmed(true))}
      />
    )
  }
  // The ordinary editor either saves a finished access value or hands over a resolver, which goes
  // to drawer.update as its second argument beside an empty change.
  return (
    <ConnectorAccessEditor
      access={access}
      disabled={drawer.blocked}
      save={(next) => void drawer.update({ access: next })}
      resolveAndSave={(resolve) => void drawer.update({}, resolve)}
    />
  )
}
