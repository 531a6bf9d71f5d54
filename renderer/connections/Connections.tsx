/*
 * Builds the connections page: tabs of rows, the add menu, a tokens dialog and one overlay at a
 * time. useConnections supplies summaries, installations and connectors, which are joined here by
 * installation id, and a separate read lists the built-in apps. What lies over the page comes from
 * local state or else from the navigation link, and show replaces it and drops the link's
 * connection. Overlays lead on to one another through show, as from setup to the details of the
 * new connection, and report changes through changed.
 */
import { useEffect, useRef, useState } from 'react'

import type { BuiltinApp } from '#contract/connectors/apps.ts'
import type { PluginInstallation, PluginSummary } from '#contract/plugins/installation.ts'

import { useNavigation } from '../base/navigation.ts'
import { type BrainPeer, useRpc } from '../base/rpc.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { PageHeading } from '../kit/PageHeading.tsx'
import { pageTone } from '../kit/pageTone.ts'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { Tabs } from '../kit/Tabs.tsx'
import { useTexts } from '../kit/texts.ts'
import { AddMenu } from './AddMenu.tsx'
import { AppSetup } from './adding/AppSetup.tsx'
import { ImportPlugin } from './adding/ImportPlugin.tsx'
import { ConnectionPanel } from './ConnectionPanel.tsx'
import { AppRow, InstallationRow } from './ConnectionRow.tsx'
import styles from './Connections.module.css'
import { ConnectorDetails } from './details/ConnectorDetails.tsx'
import { UninstallPlugin } from './details/UninstallPlugin.tsx'
import { ConnectorFeedback } from './basics/ConnectorFeedback.tsx'
import { localText } from './basics/localText.ts'
import { useConnectorRead } from './basics/useConnectorRead.ts'
import { TokensDialog } from './TokensDialog.tsx'
import { useConnections } from './useConnections.ts'

const TAB_KEY = 'veskbot.connections.tab'
/**
 * How long the note about a removed installation stays: four seconds.
 */
const NOTICE_MS = 4000
/**
 * The tabs appear in this order, and the Tab type is derived from it.
 */
const tabs = ['apps', 'mcp'] as const
type Tab = (typeof tabs)[number]

/** What lies over the page, one at a time. */
type Over =
  | { kind: 'details'; id: string; section?: 'access' | 'advanced' | undefined; isLinked?: boolean }
  | { kind: 'panel'; installationId: string }
  | { kind: 'import'; custom: boolean }
  | { kind: 'setup'; app: BuiltinApp }
  | { kind: 'uninstall'; installation: PluginInstallation; summary: PluginSummary }

/** Every connection of the Bots with the world: how it is, who uses it, and what to do where it fails. */
export function Connections() {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const { view, navigate } = useNavigation()
  const link = view.name === 'connectors' ? view : undefined
  const heading = useHeadingFocus()
  const connections = useConnections()
  const { value, snapshot, operations, changed } = connections
  // The list is empty until the read has a value, so a link to an app without a connector resolves
  // only once the apps are there.
  const apps = useConnectorRead(readApps).value ?? []
  // The function is passed, not called, so storage is read when the state is set up and not at
  // each render.
  const [chosen, setChosen] = useState(rememberedTab)
  const [over, setOver] = useState<Over>()
  const [tokens, setTokens] = useState<{ secretName?: string | undefined }>()
  const [removed, setRemoved] = useState<string>()
  // If another name is removed within the four seconds, the cleanup clears the old timer first;
  // otherwise that timer would cut the new note short.
  useEffect(() => {
    if (removed === undefined) return undefined
    const timer = setTimeout(() => setRemoved(undefined), NOTICE_MS)
    return () => clearTimeout(timer)
  }, [removed])

  // Whoever came by a link sees first what it leads to.
  const linked = link?.connection
  // A link with a connectorId leads to that connector's details. Without one, its id is looked up
  // among the apps and leads to setup if found.
  const linkedApp = linked && !linked.connectorId ? apps.find(({ id }) => id === linked.id) : undefined
  const linkedOver: Over | undefined = linked?.connectorId
    ? { kind: 'details', id: linked.connectorId, section: linked.section, isLinked: true }
    : linkedApp && { kind: 'setup', app: linkedApp }
  // Local state goes before the link. The header button sets an empty object, which is truthy and
  // so opens the dialog without a secret chosen.
  const openTokens = tokens ?? link?.tokens
  // The tokens dialog hides the other overlay without clearing over, so closing the dialog brings
  // that overlay back.
  const shown = openTokens ? undefined : (over ?? linkedOver)
  // The link has to go along with the overlay: if it stayed, setting over to undefined would let
  // linkedOver bring the same overlay back, and it could never be closed.
  const show = (next: Over | undefined): void => {
    if (linked) navigate({ name: 'connectors' })
    setOver(next)
  }
  const close = (): void => show(undefined)
  const choose = (next: Tab): void => {
    keepTab(next)
    setChosen(next)
  }
  const openInstallation = (installationId: string, connectorId?: string): void =>
    show(connectorId === undefined ? { kind: 'panel', installationId } : { kind: 'details', id: connectorId })

  const { summaries = [], installations = [], connectors = [] } = value ?? {}
  const connectorsOf = (id: string) => connectors.filter(({ pluginInstallationId }) => pluginInstallationId === id)
  // Entries of kind json are listed unless managedByKnowledge is set, and those of kind directory
  // only if they bring a connector. Other kinds, such as builtin, are left out here.
  const listed = summaries.filter(({ sourceKind, managedByKnowledge, installationId }) =>
    sourceKind === 'json' ? !managedByKnowledge : sourceKind === 'directory' && connectorsOf(installationId).length > 0)
  const packagedApps = listed.filter(({ application }) => application)
  const servers = listed.filter(({ application }) => !application)
  // Packaged applications count with the built-in apps: three built-in and two packaged give 5 on
  // the apps tab.
  const counts = { apps: apps.length + packagedApps.length, mcp: servers.length }
  const hasTabs = counts.apps > 0
  // Without apps there are no tabs and mcp is shown, but chosen is left alone, so the remembered
  // tab takes effect once apps arrive.
  const tab: Tab = hasTabs ? chosen : 'mcp'
  const summaryOf = (installationId: string | undefined) => summaries.find((summary) => summary.installationId === installationId)
  // The overlay needs the installation as well as its summary; if the installation isn't in the
  // list, nothing opens.
  const startUninstall = (summary: PluginSummary): void => {
    const installation = installations.find(({ id }) => id === summary.installationId)
    if (installation) show({ kind: 'uninstall', installation, summary })
  }
  const nameOf = (summary: PluginSummary): string => localText(summary.name[language], language)
  const row = (summary: PluginSummary) => (
    <InstallationRow
      key={summary.installationId}
      summary={summary}
      connectors={connectorsOf(summary.installationId)}
      open={(connectorId) => openInstallation(summary.installationId, connectorId)}
    />
  )
  // Used in one of two places: the header, or the empty state, which takes it as its action. The
  // isEmpty test keeps it from showing twice.
  const add = <AddMenu disabled={!peer} choose={(entry) => show({ kind: 'import', custom: entry === 'mcp' })} />
  // value is tested itself because servers is also empty before the first read is done, and
  // loading must not pass for an empty list.
  const isEmpty = tab === 'mcp' && value !== undefined && servers.length === 0

  // Where an overlay has a key, React mounts it anew when its subject changes, so state from one
  // connector or installation doesn't carry over to the next.
  return (
    <main className={styles['screen']} style={pageTone('teal')}>
      <header className={styles['header']}>
        <div className={styles['title']}>
          <PageHeading ref={heading} tabIndex={-1} icon="plug" tone="teal">{t('connectors.title')}</PageHeading>
          <Button variant="secondary" disabled={!peer} onClick={() => setTokens({})}>
            <Icon name="key" size={14} />
            {t('connections.tokens.title')}
          </Button>
          {!isEmpty && add}
        </div>
        <p>{t('connections.subtitle')}</p>
        {hasTabs && (
          <Tabs
            label={t('connectors.title')}
            className={styles['tabs'] ?? ''}
            tabs={tabs.map((each) => ({ value: each, label: t(`connections.tab.${each}`), count: counts[each] }))}
            value={tab}
            onValueChange={(next) => {
              choose(next)
              // Ends the note about a removal at once instead of letting its timer run out on the
              // other tab.
              setRemoved(undefined)
            }}
          />
        )}
      </header>
      <div className={styles['content']}>
        {removed !== undefined && <p role="status" className={styles['removed']}>{t('connectors.removedNamed', { name: removed })}</p>}
        <ConnectorFeedback loading={connections.loading && !value} error={connections.error} retry={connections.refresh} />
        {isEmpty ? (
          <SettingsEmpty icon="plug" title={t('connections.empty')} body={t('connections.emptyHint')} action={add} />
        ) : (
          <ul className={styles['list']}>
            {tab === 'apps' &&
              apps.map((app) => {
                // Apps and connectors are joined by appId; without a match the row counts as not
                // connected and has no summary either.
                const connector = connectors.find(({ appId }) => appId === app.id)
                return (
                  <AppRow
                    key={app.id}
                    app={app}
                    connector={connector}
                    summary={summaryOf(connector?.pluginInstallationId)}
                    open={(id) => show({ kind: 'details', id })}
                    setUp={() => show({ kind: 'setup', app })}
                  />
                )
              })}
            {(tab === 'apps' ? packagedApps : servers).map(row)}
          </ul>
        )}
      </div>

      {openTokens && (
        <TokensDialog
          key={openTokens.secretName}
          initialSecret={openTokens.secretName}
          close={() => {
            setTokens(undefined)
            // Clearing the local state wouldn't close a dialog that a link opened, so the link is
            // replaced by one without tokens. Its connection is kept and can then come into view.
            if (link?.tokens) navigate({ name: 'connectors', ...(link.connection && { connection: link.connection }) })
          }}
        />
      )}
      {shown?.kind === 'details' && (
        <Details
          key={shown.id}
          over={shown}
          summary={summaryOf(connectors.find(({ id }) => id === shown.id)?.pluginInstallationId)}
          remove={startUninstall}
          requestedTarget={shown.isLinked ? linked?.target : undefined}
          apps={apps}
          snapshot={snapshot}
          operations={operations}
          openTokens={(secretName) => setTokens({ secretName })}
          changed={changed}
          close={close}
        />
      )}
      {shown?.kind === 'panel' && <Panel key={shown.installationId} summary={summaryOf(shown.installationId)} connectors={connectorsOf(shown.installationId)} connections={connections} show={show} remove={startUninstall} />}
      {shown?.kind === 'setup' && (
        <AppSetup key={shown.app.id} app={shown.app} changed={changed} connected={({ id }) => show({ kind: 'details', id, section: 'access' })} close={close} />
      )}
      {shown?.kind === 'import' && (
        <ImportPlugin
          custom={shown.custom}
          changed={changed}
          connected={(installationId, [first, ...others]) => {
            // A custom import switches to the mcp tab and remembers it, whichever tab was open
            // before.
            if (shown.custom) choose('mcp')
            // Exactly one connector leads to its access section, so that somebody can be let in
            // right away; none or several lead to the panel. One id "a" opens the details of a,
            // while "a" and "b" open the panel.
            show(first !== undefined && others.length === 0 ? { kind: 'details', id: first, section: 'access' } : { kind: 'panel', installationId })
          }}
          close={close}
        />
      )}
      {shown?.kind === 'uninstall' && (
        <UninstallPlugin
          key={shown.installation.id}
          installation={installations.find(({ id }) => id === shown.installation.id) ?? shown.installation}
          name={nameOf(shown.summary)}
          skillCount={shown.summary.skillCount}
          apps={apps}
          snapshot={snapshot}
          operations={operations}
          changed={changed}
          done={() => {
            // The name comes from the summary that the overlay carries, so it doesn't depend on
            // the installation still being listed.
            setRemoved(nameOf(shown.summary))
            close()
            changed()
          }}
          close={close}
        />
      )}
    </main>
  )
}

/**
 * Derived from the props of ConnectorDetails, so a change there reaches this wrapper. The omitted
 * ones are worked out from over and summary.
 */
type DetailsProps = Omit<React.ComponentProps<typeof ConnectorDetails>, 'id' | 'initialSection' | 'remove'> & {
  over: Extract<Over, { kind: 'details' }>
  summary: PluginSummary | undefined
  remove: (summary: PluginSummary) => void
}

/** What belongs to a built-in app stays with it. */
function Details({ over, summary, remove, ...rest }: DetailsProps) {
  // Removal is also withheld while no summary is found for the connector, since there would be
  // nothing to hand to remove.
  return <ConnectorDetails {...rest} id={over.id} initialSection={over.section} remove={summary && summary.sourceKind !== 'builtin' ? () => remove(summary) : undefined} />
}

interface PanelProps {
  summary: PluginSummary | undefined
  connectors: React.ComponentProps<typeof ConnectionPanel>['connectors']
  connections: ReturnType<typeof useConnections>
  show: (over: Over | undefined) => void
  remove: (summary: PluginSummary) => void
}

/**
 * Renders nothing while the installation has no summary in the list, even though over still names
 * it.
 */
function Panel({ summary, connectors, connections: { snapshot, operations, changed }, show, remove }: PanelProps) {
  return summary && (
    <ConnectionPanel
      summary={summary}
      connectors={connectors}
      snapshot={snapshot}
      operations={operations}
      changed={changed}
      manage={(id) => show({ kind: 'details', id })}
      remove={() => remove(summary)}
      close={() => show(undefined)}
    />
  )
}

/**
 * Defined outside the component, so useConnectorRead gets the same function at each render.
 */
const readApps = async (peer: BrainPeer, signal: AbortSignal) => (await peer.call('apps.list', {}, { signal })).items

/** Storage may be full or closed: the tab is then forgotten. */
function rememberedTab(): Tab {
  try {
    // Only the exact value mcp counts; null on a first visit, or another string, gives apps.
    return localStorage.getItem(TAB_KEY) === 'mcp' ? 'mcp' : 'apps'
  } catch {
    return 'apps'
  }
}

function keepTab(tab: Tab): void {
  try {
    // A failed write is dropped without a word: choose also sets the state, so the tab still
    // changes on screen.
    localStorage.setItem(TAB_KEY, tab)
  } catch {}
}

/** The page begins at its heading, and gives the focus back when it goes. */
function useHeadingFocus() {
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => {
    // Has to be read before the focus moves, or the heading itself would be remembered as the
    // place to return to.
    const before = document.activeElement
    heading.current?.focus({ preventScroll: true })
    return () => {
      // Whoever went on by a press elsewhere stays there.
      if (document.activeElement !== document.body) return
      // An element that has left the document can't take focus, so the trigger is looked up
      // instead. If that is missing too, the focus stays on the body.
      const target = before instanceof HTMLElement && before.isConnected ? before : document.querySelector<HTMLElement>('[data-connectors-trigger]')
      target?.focus()
    }
  }, [])
  return heading
}
