/*
 * Renders the rows of the connections list, one kind for installations and one for built-in apps.
 * Both feed a shared layout of tile, name, description, state chips and a single control at the
 * end. The control is chosen by rank: a due step or a note on missing support goes before the
 * faces of those with access, and a button to give access stands in when there are none. The rows
 * keep no state of their own; presses go to the parent's callbacks.
 */
import type { ReactNode } from 'react'

import type { BuiltinApp } from '#contract/connectors/apps.ts'
import type { Connector } from '#contract/connectors/connector.ts'
import type { PluginSummary } from '#contract/plugins/installation.ts'

import { hostPlatform } from '../base/hostPlatform.ts'
import { useRpc } from '../base/rpc.ts'
import { useWorkspace } from '../base/workspace.ts'
import { Button } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import { nameWhenCut } from '../kit/nameWhenCut.ts'
import { useTexts } from '../kit/texts.ts'
import { resolveAccess } from './access/access.ts'
import { ConnectionTile } from './access/ConnectionTile.tsx'
import { Faces } from './access/Faces.tsx'
import styles from './Connections.module.css'
import { connectorTone, needsKey, runsOutsideSandbox } from './basics/connectorState.ts'
import { localText } from './basics/localText.ts'

interface RowProps {
  name: string
  description: string
  status?: ReactNode
  open?: (() => void) | undefined
  /** The next step, or who uses it. */
  children: ReactNode
}

/**
 * Without open the main part is a plain div, so it takes no focus and promises no action. children
 * stay outside the main button because HTML doesn't allow a button within a button.
 */
function Row({ name, description, status, open, children }: RowProps) {
  const about = (
    <>
      <ConnectionTile name={name} />
      <span className={styles['texts']}>
        <b onPointerEnter={nameWhenCut}>{name}</b>
        <small onPointerEnter={nameWhenCut}>{description}</small>
      </span>
    </>
  )
  return (
    <li className={styles['row']}>
      {open ? <button type="button" className={styles['about']} onClick={open}>{about}</button> : <div className={styles['about']}>{about}</div>}
      {status}
      <span className={styles['control']}>{children}</span>
    </li>
  )
}

export interface InstallationRowProps {
  summary: PluginSummary
  connectors: readonly Connector[]
  /** Opens one connection, or all of the installation. */
  open: (connectorId?: string) => void
}

/** One installation: how it is, and the next step where one is due. */
export function InstallationRow({ summary, connectors, open }: InstallationRowProps) {
  const { t, language } = useTexts()
  const { applicationPlatforms: platforms, application, access, sourceKind } = summary
  const description = [sourceKind === 'directory' && t('connections.fromPackage'), localText(summary.description[language], language)]
  // A missing key goes before an error: if one connector failed and another lacks its key, the
  // button says addKey and opens the second.
  const lacking = connectors.find(needsKey)
  const failed = connectors.find(({ status }) => status === 'error')
  const toMend = lacking ?? failed
  const platform = hostPlatform()
  // An empty list of platforms means no limit. A list that lacks the host's platform sets the
  // flag, but the note shows only if no connector needs mending.
  const isUnsupported = application && platforms.length > 0 && !platforms.some((each) => each === platform)
  const name = localText(summary.name[language], language)
  // Exactly one connector opens directly. None or several pass undefined, which the page answers
  // with the panel of the whole installation.
  const openOne = (): void => open(connectors.length === 1 ? connectors[0]?.id : undefined)
  return (
    <Row name={name} description={description.filter(Boolean).join(' · ')} status={<Status connectors={connectors} />} open={openOne}>
      {toMend ? (
        <Button variant="secondary" aria-label={`${t(lacking ? 'connections.action.addKey' : 'connections.action.check')} · ${name}`} onClick={() => open(toMend.id)}>
          {t(lacking ? 'connections.action.addKey' : 'connections.action.check')}
        </Button>
      ) : isUnsupported ? (
        <small>{t('connectors.appUnsupported')}</small>
      ) : (
        <Users access={access} give={openOne} name={name} />
      )}
    </Row>
  )
}

export interface AppRowProps {
  app: BuiltinApp
  /** Missing until it is connected. */
  connector: Connector | undefined
  /**
   * Undefined when no summary matches the connector; Users then offers to give access instead of
   * showing faces.
   */
  summary: PluginSummary | undefined
  open: (connectorId: string) => void
  setUp: () => void
}

/** One of the apps that need no configuration. */
export function AppRow({ app, connector, summary, open, setUp }: AppRowProps) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const name = app.name[language]
  // A connector that is disabled but still stopping counts as connected, so its chip stays until
  // the stop is over. After that the row offers to connect again.
  const isConnected = connector !== undefined && (connector.enabled || connector.status === 'stopping')
  // A connected app can be opened even where it isn't supported; an unsupported one that isn't
  // connected gets no action at all.
  const openIt = isConnected ? () => open(connector.id) : app.supported ? setUp : undefined
  return (
    <Row name={name} description={app.description[language]} status={isConnected && <Status connectors={[connector]} />} open={openIt}>
      {!app.supported ? (
        <small>{t('connectors.appUnsupported')}</small>
      ) : !isConnected ? (
        <Button variant="secondary" aria-label={`${t('connections.action.connect')} · ${name}`} disabled={!peer} onClick={setUp}>{t('connections.action.connect')}</Button>
      ) : needsKey(connector) || connector.status === 'error' ? (
        <Button variant="secondary" aria-label={`${t('connections.action.check')} · ${name}`} onClick={() => open(connector.id)}>{t('connections.action.check')}</Button>
      ) : (
        <Users access={summary?.access} give={() => open(connector.id)} name={name} />
      )}
    </Row>
  )
}

/** Says only what is out of the ordinary: a connection that works needs no words. */
function Status({ connectors }: { connectors: readonly Connector[] }) {
  const { t } = useTexts()
  const order = ['error', 'needs_auth', 'needs_setup', 'starting', 'stopping'] as const
  // The order of the array is the ranking: one connector starting and one in error give the error
  // chip. Disabled shows only if all of them are, so one disabled beside one working shows
  // nothing. The length check is needed because every is true for an empty list.
  const status = order.find((each) => connectors.some((connector) => connector.status === each)) ?? (connectors.length > 0 && connectors.every((connector) => connector.status === 'disabled') && 'disabled')
  const isOutside = connectors.some((connector) => runsOutsideSandbox(connector))
  return (
    <>
      {isOutside && <Chip tone="warn">{t('connectors.outsideSandbox.badge')}</Chip>}
      {status && <Chip tone={connectorTone(status)}>{t(`connectors.status.${status}`)}</Chip>}
    </>
  )
}

/** The faces of whoever may use it, or the way to let somebody. */
function Users({ access, give, name }: { access: PluginSummary['access'] | undefined; give: () => void; name: string }) {
  const { t } = useTexts()
  const workspace = useWorkspace(({ bots, groups }) => ({ bots, groups }))
  const bots = workspace.bots.filter(({ archivedAt }) => !archivedAt)
  // Archived bots and groups are left out before access is resolved, so they aren't among the
  // candidates for a face.
  const users = access && resolveAccess(access, bots, workspace.groups.filter(({ archivedAt }) => !archivedAt))
  // Bots and groups are counted together: one group without a single bot is enough for the faces.
  if (users && users.bots.length + users.groups.length > 0) return <Faces {...users} allBots={bots} />
  return <Button variant="secondary" aria-label={`${t('connections.action.give')} · ${name}`} onClick={give}>{t('connections.action.give')}</Button>
}
