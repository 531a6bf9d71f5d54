/*
 * Shows one installation in an overlay: its description, its connectors with their states, who may
 * use them, recent use and removal. The installation comes in through props, the bots and groups
 * from the workspace. A change of access runs through useConnectorAction, whose busy, error and
 * disabled values feed the overlay and the access section. Opening a single connector and removing
 * the installation are left to callbacks of the parent.
 */
import type { Connector } from '#contract/connectors/connector.ts'
import type { PluginSummary } from '#contract/plugins/installation.ts'

import { useWorkspace } from '../base/workspace.ts'
import { Chip } from '../kit/Chip.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { SettingsLinkRow } from '../kit/settings/SettingsLinkRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useTexts } from '../kit/texts.ts'
import { accessIsOn } from './access/access.ts'
import { toggleConnectionAccess } from './access/changeAccess.ts'
import { ConnectionTile } from './access/ConnectionTile.tsx'
import { WhoCanUse } from './access/WhoCanUse.tsx'
import styles from './details/details.module.css'
import { Hero } from './details/Hero.tsx'
import { RecentUse } from './details/RecentUse.tsx'
import { ConnectorFeedback } from './basics/ConnectorFeedback.tsx'
import { connectorTone, runsOutsideSandbox } from './basics/connectorState.ts'
import { localText } from './basics/localText.ts'
import { useConnectorAction } from './basics/useConnectorAction.ts'
import type { ConnectorOperations } from './basics/useConnectorOperations.ts'
import { toolNames } from './toolNames.ts'

export interface ConnectionPanelProps {
  summary: PluginSummary
  /**
   * May be empty: the list, the access section and recent use are then left out, while the hero
   * and the removal stay.
   */
  connectors: readonly Connector[]
  snapshot: number
  operations: ConnectorOperations
  /**
   * Given to the action hook, and also called directly when the person retries after an error.
   */
  changed: () => void
  manage: (connectorId: string) => void
  /**
   * Takes no id, unlike manage, because the caller has already bound it to this installation.
   */
  remove: () => void
  close: () => void
}

/** An installation of several connections, which have their users in common. */
export function ConnectionPanel({ summary, connectors, snapshot, operations, changed, manage, remove, close }: ConnectionPanelProps) {
  const { t, language } = useTexts()
  const { bots, groups } = useWorkspace(({ bots, groups }) => ({ bots, groups }))
  const { run, busy, error, disabled } = useConnectorAction(changed)
  // Filtered once, so that the bots on show and the botIds sent with a change of access are the
  // same set.
  const activeBots = bots.filter(({ archivedAt }) => !archivedAt)
  const name = localText(summary.name[language], language)
  // Serves as the test for an empty list, and its id is the one that RecentUse gets, however many
  // connectors there are.
  const [first] = connectors
  // Parts that are empty or missing are filtered out before joining, so an installation without a
  // description or originTool leaves no stray separator.
  const note = [
    t(summary.sourceKind === 'directory' ? 'connections.panel.kindPlugin' : 'connections.panel.kindMcp'),
    localText(summary.description[language], language),
    summary.originTool && t('connections.skill.from', { tool: toolNames[summary.originTool] }),
  ]
  // Access is read from the summary and changed with the whole list of connectors, so one toggle
  // speaks for the installation and not for a single connector. void drops the promise of run;
  // what the panel shows of a failure is the error value of the hook.
  return (
    <Overlay title={name} titleIcon={<ConnectionTile name={name} />} busy={busy} close={close}>
      <div className={styles['details']}>
        <Hero
          note={note.filter(Boolean).join(' · ')}
          chips={connectors.some((connector) => runsOutsideSandbox(connector)) && <Chip tone="warn">{t('connectors.outsideSandbox.badge')}</Chip>}
        />
        {first && (
          <SettingsSection title={t('connections.panel.connections')}>
            {connectors.map(({ id, serverId, status }) => (
              <SettingsLinkRow key={id} label={serverId} trailing={<Chip tone={connectorTone(status)}>{t(`connectors.status.${status}`)}</Chip>} onClick={() => manage(id)} />
            ))}
          </SettingsSection>
        )}
        {first && (
          <WhoCanUse
            bots={activeBots}
            groups={groups.filter(({ archivedAt }) => !archivedAt)}
            disabled={disabled}
            isOn={(target) => accessIsOn(summary.access, target)}
            toggle={(target) =>
              void run((peer, signal) => toggleConnectionAccess(peer, signal, { summary, connectors, target, botIds: activeBots.map(({ id }) => id), started: operations.track }))}
          >
            <ConnectorFeedback error={error} retry={changed} />
          </WhoCanUse>
        )}
        {first && <RecentUse id={first.id} snapshot={snapshot} />}
        <SettingsSection title={t('connections.drawer.remove')}>
          <SettingsLinkRow icon="trash" tone="red" label={t('connections.panel.delete')} note={t('connections.drawer.removeNote')} onClick={remove} />
        </SettingsSection>
      </div>
    </Overlay>
  )
}
